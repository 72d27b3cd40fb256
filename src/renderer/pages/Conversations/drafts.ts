import { useCallback } from 'react';
import { create } from 'zustand';

export interface Draft {
  text: string;
  file?: File;
  caption: string;
}

const EMPTY: Draft = { text: '', caption: '' };

/** By conversation: whoever answers three customers at once loses none of what they have begun to write. */
const useDrafts = create<Record<number, Draft>>()(() => ({}));

export function useDraft(conversationId: number): [Draft, (changes: Partial<Draft>) => void] {
  const draft = useDrafts((drafts) => drafts[conversationId] ?? EMPTY);
  const change = useCallback(
    (changes: Partial<Draft>) =>
      useDrafts.setState((drafts) => ({ [conversationId]: { ...(drafts[conversationId] ?? EMPTY), ...changes } })),
    [conversationId],
  );
  return [draft, change];
}
