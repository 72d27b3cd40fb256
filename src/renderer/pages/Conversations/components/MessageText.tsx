import { cn } from '@renderer/lib';

/** Matches a link, or a text such as `*today*`, which WhatsApp shows in bold. */
const MARKED = /(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)]|\*[^\s*](?:[^*\n]*[^\s*])?\*)/;

export function MessageText({ text, className }: { text: string; className?: string }) {
  return (
    <p className={cn('whitespace-pre-line select-text', className)}>
      {/* The parts with an odd index are the links and bold texts that `MARKED` matches. */}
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
