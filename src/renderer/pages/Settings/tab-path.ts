/** The address of a tab of the settings, by its label. */
export const tabPath = (name: string): string => `/settings?tab=${encodeURIComponent(name)}`;
