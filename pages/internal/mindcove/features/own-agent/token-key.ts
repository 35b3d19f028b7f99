/** The window's storage keeps under it what this browser was paired with. */
export const TOKEN_KEY = 'qz_agent_bridge_token';
/** The user has switched the agent off, until they ask for it again. */
export const OFF_KEY = 'qz_agent_bridge_off';
