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
 * Returns the code that turns on support mode: day, month and hour, each with reversed digits. Support staff can derive
 * it from the clock.
 */
export function makeSupportModeKey(moment: Date = new Date()): string {
  return [moment.getDate(), moment.getMonth() + 1, moment.getHours()]
    .map((part) => `${part % 10}${Math.floor(part / 10)}`)
    .join('');
}
