export interface TablesChannels {}

export interface TablesEvents {
  /** Tables or their bills changed; without a number, perhaps several. */
  'tables:updated': { tableNumber?: number };
}
