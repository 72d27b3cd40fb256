import { create } from 'zustand';

interface SupportModeState {
  /** Shows the menu editor's tools for support staff. Off at every start. */
  isSupportMode: boolean;
  enableSupportMode: () => void;
  disableSupportMode: () => void;
}

export const useSupportModeStore = create<SupportModeState>()((set) => ({
  isSupportMode: false,
  enableSupportMode: () => set({ isSupportMode: true }),
  disableSupportMode: () => set({ isSupportMode: false }),
}));

/** Six digits that whoever is on the phone with the restaurant can work out: day, month and hour, each reversed. */
export function makeSupportModeKey(moment: Date = new Date()): string {
  return [moment.getDate(), moment.getMonth() + 1, moment.getHours()]
    .map((part) => `${part % 10}${Math.floor(part / 10)}`)
    .join('');
}
