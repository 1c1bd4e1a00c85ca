/** Who calls when it is the workspace's owner. Agents have the role "profile". */
export const OWNER_CALLER = Object.freeze({ role: 'owner' } as const);
