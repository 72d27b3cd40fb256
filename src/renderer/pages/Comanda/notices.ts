import { errorText } from '@renderer/lib/refusals';
import { create } from 'zustand';

export interface Notice {
  tone: 'success' | 'danger';
  text: string;
  action?: { label: string; onPress: () => void };
}

/** The notice on the screen. A new one replaces it, because a phone has no room for two. */
export const useNotice = create<{ notice: Notice | null }>()(() => ({ notice: null }));

let timer: ReturnType<typeof setTimeout> | undefined;

function show(notice: Notice, durationMs: number): void {
  clearTimeout(timer);
  useNotice.setState({ notice });
  timer = setTimeout(hideNotice, durationMs);
}

export function hideNotice(): void {
  useNotice.setState({ notice: null });
}

export const notify = {
  success: (text: string, { durationMs = 2500, action }: { durationMs?: number; action?: Notice['action'] } = {}) =>
    show({ tone: 'success', text, action }, durationMs),
  error: (error: unknown) => show({ tone: 'danger', text: errorText(error) }, 6000),
};
