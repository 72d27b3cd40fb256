import { cn } from '@renderer/lib';

/** A link, or what stands between two asterisks: WhatsApp shows it bold. */
const MARKED = /(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)]|\*[^\s*](?:[^*\n]*[^\s*])?\*)/;

export function MessageText({ text, className }: { text: string; className?: string }) {
  return (
    <p className={cn('whitespace-pre-line select-text', className)}>
      {/* Every second part is a marked one. */}
      {text.split(MARKED).map((part, index) => {
        if (index % 2 === 0) return part;
        if (part.startsWith('*')) return <strong key={index}>{part.slice(1, -1)}</strong>;
        return (
          <a key={index} href={part} target="_blank" rel="noopener noreferrer" className="underline underline-offset-2">
            {part}
          </a>
        );
      })}
    </p>
  );
}
