/** The form as it was typed, pasted and chosen. */
export interface TeardownValues {
  website: string;
  businessName: string;
  trade: string;
  suburb: string;
  /** The middle of the map grid; both are empty when there is to be none. */
  latitude: string;
  longitude: string;
  /** In kilometres */
  radius: string;
  gridSize: 5 | 7;
  /** How soon the paid checks are answered, and at what price. */
  mode: 'queued' | 'live';
  isFreeLookOnly: boolean;
}

export const NEW_TEARDOWN: TeardownValues = {
  website: '',
  businessName: '',
  trade: '',
  suburb: '',
  latitude: '',
  longitude: '',
  radius: '10',
  gridSize: 5,
  mode: 'queued',
  isFreeLookOnly: false,
};
