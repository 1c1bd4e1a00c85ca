import { TextField } from '../../../../components/pieces/text-field.tsx';
import { type Coordinates, parseCoordinates } from '../../../../components/site/coordinates.ts';

interface PasteCoordinatesProps {
  value: string;
  /** With the place, when the text names one */
  onChange: (text: string, place: Coordinates | null) => void;
}

/** Takes coordinates as they are copied from a map, or the link to a place, and says what it read. */
export function PasteCoordinates({ value, onChange }: PasteCoordinatesProps) {
  const read = value.trim() ? parseCoordinates(value) : null;

  function paste(text: string) {
    const found = parseCoordinates(text);
    onChange(text, found.ok ? found.value : null);
  }
  return (
    <TextField
      label="Paste coordinates or a Google Maps link"
      hint={read && <span role="status">{noteOn(read)}</span>}
      placeholder="-31.9523, 115.8613"
      mono
      autoComplete="off"
      spellCheck={false}
      value={value}
      onChange={paste}
    />
  );
}

function noteOn(read: ReturnType<typeof parseCoordinates>): string {
  if (!read.ok) return read.error;
  const { lat, lng } = read.value;
  return `Read ${lat}, ${lng}${read.source === 'maps_link' ? ' from the Maps link' : ''}.`;
}
