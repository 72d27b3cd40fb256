import { toast } from '@renderer/ui';
import { LARGEST_CHAT_FILE, LARGEST_CHAT_FILE_MB } from '@shared/utils/chat-files';
import { useCallback } from 'react';
import { create } from 'zustand';

export interface Draft {
  text: string;
  file?: File;
  caption: string;
}

const EMPTY: Draft = { text: '', caption: '' };

/** The unsent text and file of each chat, by chat id. They stay when staff open another chat. */
const useDrafts = create<Record<number, Draft>>()(() => ({}));

function changeDraft(conversationId: number, changes: Partial<Draft>): void {
  useDrafts.setState((drafts) => ({ [conversationId]: { ...(drafts[conversationId] ?? EMPTY), ...changes } }));
}

/** Adds a file to the unsent answer in a chat. If it is too large for WhatsApp, shows an error instead. */
export function attach(conversationId: number, file: File | undefined): void {
  if (!file) return;
  if (file.size > LARGEST_CHAT_FILE) {
    toast.error(`O WhatsApp só aceita arquivos de até ${LARGEST_CHAT_FILE_MB} MB.`);
  } else changeDraft(conversationId, { file, caption: '' });
}

export function useDraft(conversationId: number): [Draft, (changes: Partial<Draft>) => void] {
  const draft = useDrafts((drafts) => drafts[conversationId] ?? EMPTY);
  const change = useCallback((changes: Partial<Draft>) => changeDraft(conversationId, changes), [conversationId]);
  return [draft, change];
}
