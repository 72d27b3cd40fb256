import { takeFocus } from '@renderer/lib/take-focus';
import { IconButton, TextInput } from '@renderer/ui';
import { SendHorizontal, X } from 'lucide-react';
import type { KeyboardEvent } from 'react';

import { FilePicture } from './FilePicture';

interface PendingFileProps {
  file: File;
  caption: string;
  onCaption: (caption: string) => void;
  onSend: () => void;
  onDiscard: () => void;
}

/** A file that staff have chosen, with a field for its caption. It isn't sent yet. */
export function PendingFile({ file, caption, onCaption, onSend, onDiscard }: PendingFileProps) {
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // `onSend` moves the focus to the chat's message field. Without this, the same Enter would add a line break there.
    event.preventDefault();
    onSend();
  }

  return (
    <div className="border-line bg-sunken flex items-center gap-3 border-b p-2">
      <FilePicture file={file} alt="" className="size-16 shrink-0 rounded-md object-cover" />
      <div className="min-w-0 flex-1 space-y-1">
        <p className="flex gap-2 text-sm">
          <span className="truncate font-semibold">{file.name}</span>
          <span className="text-muted shrink-0">{Math.round(file.size / 1024)} KB</span>
        </p>
        <TextInput
          ref={takeFocus}
          aria-label="Legenda (opcional)"
          placeholder="Legenda (opcional)"
          value={caption}
          onChange={onCaption}
          onKeyDown={onKeyDown}
          autoComplete="off"
        />
      </div>
      <IconButton icon={SendHorizontal} label="Enviar arquivo" variant="primary" onClick={onSend} />
      <IconButton icon={X} label="Descartar arquivo" onClick={onDiscard} />
    </div>
  );
}
