/*
 * Draws one sent or received chat message as a list item. The direction and sender choose the
 * side, colours and icon, while `Content` chooses between a player, a picture, a file link and
 * plain text. Whatever can't be shown as media ends up as text.
 */
import { cn, formatTime, resolveImageUrl } from '@renderer/lib';
import type { Message } from '@shared/channels/conversations';
import { Bot, FileText, UserRound } from 'lucide-react';
import { memo } from 'react';

import { MessageText } from './MessageText';

/**
 * Exported so that other bubbles can share the same width, padding and wrapping. Side and colours
 * are added separately.
 */
export const BUBBLE = 'max-w-[70%] rounded-lg px-3 py-1.5 wrap-anywhere';

/** The CSS classes of a message, by its sender. Messages from staff have a strong colour, automatic ones a pale one. */
const LOOKS = {
  customer: 'self-start rounded-bl-sm bg-surface shadow-sm',
  bot: 'self-end rounded-br-sm border tint-brand tinted text-ink',
  system: 'self-end rounded-br-sm border tint-brand tinted text-ink',
  human: 'self-end rounded-br-sm bg-brand text-on-brand',
};

/**
 * `memo` skips rendering while `message` is the same object, so a changed message must arrive as a
 * new object to be redrawn.
 */
export const MessageBubble = memo(function MessageBubble({ message }: { message: Message }) {
  const { direction, sentBy, sentAt } = message;
  const isOurs = direction === 'out';
  const Sender = sentBy === 'bot' ? Bot : UserRound;
  // An incoming message gets the customer look whatever its `sentBy` says. Of our own messages,
  // those from `system` look like the bot's but carry no sender icon.
  return (
    <li className={cn(BUBBLE, LOOKS[isOurs ? sentBy : 'customer'])}>
      <Content message={message} />
      <p className="flex items-center justify-end gap-1 text-xs opacity-80">
        {isOurs && sentBy !== 'system' && (
          <Sender aria-label={sentBy === 'bot' ? 'Atendente virtual' : 'Equipe'} className="size-3.5" />
        )}
        <time>{formatTime(sentAt)}</time>
      </p>
    </li>
  );
});

function Content({ message: { type, content, mediaPath } }: { message: Message }) {
  const address = resolveImageUrl(mediaPath);
  // Content that starts with 🎵 is not shown as a transcription, since the heading above the player
  // already says that this is a voice message.
  if (address && type === 'audio') {
    return (
      <>
        <p className="text-sm font-semibold">🎵 Mensagem de voz</p>
        {/* The lint rule requires captions. The transcription below the player takes their place. */}
        {/* oxlint-disable-next-line jsx-a11y/media-has-caption */}
        <audio controls preload="metadata" src={address} className="my-1 h-10 w-65 max-w-full" />
        {content && !content.startsWith('🎵') && <MessageText text={content} className="italic" />}
      </>
    );
  }
  if (address && type === 'image') {
    return (
      <>
        <a href={address} target="_blank" rel="noopener noreferrer" className="-mx-1.5 block">
          {/* The picture has a fixed size, so the messages don't jump when it has loaded. */}
          <img src={address} alt="Imagem" className="my-0.5 h-60 w-65 max-w-full rounded-md object-cover" />
        </a>
        {content && !content.startsWith('🖼') && <MessageText text={content} />}
      </>
    );
  }
  // The leading paperclip is cut off because the icon replaces it: "📎 conta.pdf" becomes
  // "conta.pdf". If nothing is left, the link is called "Documento".
  if (address && type === 'document') {
    return (
      <a href={address} target="_blank" rel="noopener noreferrer" className="flex items-center gap-2.5 py-1">
        <FileText aria-hidden className="size-8 shrink-0" />
        <span>
          <span className="block font-semibold">{content.replace(/^📎 /u, '') || 'Documento'}</span>
          <span className="text-sm underline underline-offset-2">Clique para abrir</span>
        </span>
      </a>
    );
  }
  // Reached by text messages, by types without a branch above, and by media without a usable
  // address. The content is then shown whole, including any leading emoji.
  return <MessageText text={content} />;
}
