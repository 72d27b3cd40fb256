/*
 * Renders an area that accepts a dropped file and passes it to `onDrop`. It doesn't check the type
 * of the file, so that is up to the caller.
 */
import { cn } from '@renderer/lib';
import { FileCode2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';

interface DropZoneProps {
  title: string;
  description: string;
  onDrop: (file: File) => void;
  /** A button to choose the file without dragging. */
  children: ReactNode;
}

export function DropZone({ title, description, onDrop, children }: DropZoneProps) {
  const [isOver, setIsOver] = useState(false);
  return (
    // Keyboard users can't drop files. They choose one with the button inside.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <section
      aria-label={title}
      onDragOver={(event) => {
        // Browsers refuse a drop unless this event is cancelled.
        event.preventDefault();
        // The event repeats while the file is held here. This restores the highlight after the
        // pointer crosses an inner element, whose dragleave event also arrives here.
        setIsOver(true);
      }}
      onDragLeave={() => setIsOver(false)}
      onDrop={(event) => {
        // Otherwise the browser would handle the file itself, for example by opening it.
        event.preventDefault();
        setIsOver(false);
        // Further files are ignored. Dragged text brings no file at all.
        const [file] = event.dataTransfer.files;
        if (file) onDrop(file);
      }}
      className={cn(
        'flex min-h-80 flex-col items-center justify-center gap-2 rounded-lg border-2 border-dashed border-line-strong bg-surface px-6 py-10 text-center',
        isOver && 'border-brand bg-brand/8',
      )}
    >
      <FileCode2 aria-hidden className="text-brand mb-2 size-12" />
      <h3 className="text-lg font-bold">{title}</h3>
      <p className="text-muted mb-4 max-w-lg text-balance">{description}</p>
      {children}
    </section>
  );
}
