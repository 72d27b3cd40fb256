import { create } from 'zustand';

interface SupportModeState {
  /** True while the menu page shows its tools for support staff. Always false when the program starts. */
  isSupportMode: boolean;
  enableSupportMode: () => void;
  disableSupportMode: () => void;
}

export const useSupportModeStore = create<SupportModeState>()((set) => ({
  isSupportMode: false,
  enableSupportMode: () => set({ isSupportMode: true }),
  disableSupportMode: () => set({ isSupportMode: false }),
}));

/** Day, month and hour, each with its digits reversed, so that support staff can work the code out. */
export function makeSupportModeKey(moment: Date = new Date()): string {
  return [moment.getDate(), moment.getMonth() + 1, moment.getHours()]
    .map((part) => `${part % 10}${Math.floor(part / 10)}`)
    .join('');
}
