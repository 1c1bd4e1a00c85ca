/** The steps of the setup guide, in its order. */
export const SETUP_STEP_IDS = ['welcome', 'site', 'service', 'google', 'keys', 'backup', 'done'] as const;

export type SetupStepId = (typeof SETUP_STEP_IDS)[number];

/** All that the guide's progress may hold of a site: never an address, since it is kept outside the workspace. */
export const SETUP_SITE_UID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;
