import { cn } from '@renderer/lib/cn';
import { markAsMoved } from '@renderer/lib/stray-press';
import { createPortal } from 'react-dom';
import { toast as sonner, Toaster as Sonner } from 'sonner';

import { TINTS, type Tone } from './Badge';

export interface ToastOptions {
  description?: string;
  /** Milliseconds on show. */
  duration?: number;
  action?: { label: string; onClick: () => void };
  /** A toast with the same id takes the place of the earlier one. */
  id?: string;
  /** Called once it is off the screen, whoever took it off. */
  onGone?: () => unknown;
}

/**
 * The toasts that bear an id. One that is already leaving doesn't any more: it would take whatever came in its place
 * with it.
 */
const bearers = new Map<string, string | number>();

/** The id of what `toast.invalid` shows. */
export const INVALID = 'invalid';

const show =
  (kind: 'message' | 'success' | 'info' | 'warning' | 'error' | 'loading', duration?: number) =>
  (title: string, { id, onGone, ...options }: ToastOptions = {}) => {
    const leave = () => {
      if (id !== undefined && bearers.get(id) === shown) bearers.delete(id);
      onGone?.();
    };
    const shown = sonner[kind](title, {
      duration,
      // Left out, they would stay as the earlier toast had them.
      description: undefined,
      action: undefined,
      ...options,
      id: id === undefined ? undefined : bearers.get(id),
      onDismiss: leave,
      onAutoClose: leave,
    });
    if (id !== undefined) bearers.set(id, shown);
  };

/** What has just happened, in the room that the frame keeps for it. */
export const toast = {
  message: show('message'),
  success: show('success', 2500),
  info: show('info'),
  warning: show('warning'),
  error: show('error', 7000),
  /** What has yet to be entered or chosen, until the next request succeeds. */
  invalid: (title: string) => show('error', 7000)(title, { id: INVALID }),
  /** Stays until another toast with its id comes, or `dismiss`. */
  loading: show('loading'),
  dismiss: (id: string) => {
    const shown = bearers.get(id);
    if (shown !== undefined) sonner.dismiss(shown);
  },
};

/**
 * Notices stand side by side: when one comes, goes or says something else, the others slide, and with them the buttons
 * at their right edges.
 */
function noteMoves(frame: HTMLElement | null) {
  if (!frame) return undefined;
  const edges = new WeakMap<HTMLElement, number>();
  const observer = new MutationObserver(() => {
    measureRoom(frame);
    for (const notice of frame.querySelectorAll<HTMLElement>('[data-sonner-toast]')) {
      const edge = notice.offsetLeft + notice.offsetWidth;
      if (edges.has(notice) && edges.get(notice) !== edge) markAsMoved(notice);
      edges.set(notice, edge);
    }
  });
  const attributeFilter = ['data-visible', 'data-removed', 'data-front'];
  observer.observe(frame, { subtree: true, childList: true, characterData: true, attributeFilter });
  return () => observer.disconnect();
}

/** Older browsers know no anchors, and find the frame's room for notices by this. */
function measureRoom(frame: HTMLElement) {
  const room = document.querySelector('.notices-place')?.getBoundingClientRect();
  const inset = room && `${room.top + 2}px ${innerWidth - room.right}px auto ${room.left}px`;
  frame.style.setProperty('--notices-inset', inset ?? '');
}

const look = (tone: Tone) => cn(TINTS[tone], '[&>[data-icon]]:text-(--tint)');

/**
 * Drawn once, by App. `notices` in styles.css says where: in a line of its own, side by side, because a notice must
 * never lie over a button that somebody is about to press. It stands beside the page, so that open dialogs don't hide it.
 */
export function Toaster() {
  return createPortal(
    <div ref={noteMoves} data-theme="dark">
      <Sonner
        position="top-center"
        className="notices"
        closeButton
        containerAriaLabel="Avisos"
        toastOptions={{
          unstyled: true,
          closeButtonAriaLabel: 'Fechar aviso',
          classNames: {
            toast:
              'group flex min-h-10 items-center gap-2.5 rounded-lg border border-line-strong bg-surface pr-11 pl-3 text-ink shadow-md',
            icon: 'shrink-0',
            // Two lines at most; the pointer or a finger on it shows the rest.
            content: 'line-clamp-2 min-w-0 flex-1 leading-5 group-hover:line-clamp-none',
            title: 'inline font-semibold',
            description: "inline text-sm text-muted before:content-['_']",
            actionButton:
              'touch-area h-8 shrink-0 rounded-md border border-line-strong px-3 text-sm font-semibold hover:bg-sunken',
            closeButton:
              'absolute top-1 right-1.5 flex size-8 items-center justify-center rounded-md text-muted hover:bg-sunken',
            default: look('brand'),
            loading: look('brand'),
            success: look('success'),
            info: look('info'),
            warning: look('warning'),
            error: look('danger'),
          },
        }}
      />
    </div>,
    document.body,
  );
}
