/** Why a site can't be built here, in words. It says nothing of the change. */
export class CannotBuild extends Error {}

export const ASK_GITHUB =
  "Checks on GitHub can tell instead: name them under Agent builds in the site's settings.";
