/** The address of a settings tab, given its label, such as "Mesas". */
export const tabPath = (name: string): string => `/settings?tab=${encodeURIComponent(name)}`;
