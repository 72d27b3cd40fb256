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

/**
 * The six-digit code that switches the support mode on: day, month and hour, each with its digits reversed. Support
 * staff on the phone can work it out. On 2 January at 3 o'clock it is 201030.
 */
export function makeSupportModeKey(moment: Date = new Date()): string {
  return [moment.getDate(), moment.getMonth() + 1, moment.getHours()]
    .map((part) => `${part % 10}${Math.floor(part / 10)}`)
    .join('');
}
