/** The URL of a settings tab. `name` is the tab's label, such as "Mesas". */
export const tabPath = (name: string): string => `/settings?tab=${encodeURIComponent(name)}`;
