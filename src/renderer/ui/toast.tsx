import { cn } from '@renderer/lib/cn';
import { markAsMoved } from '@renderer/lib/stray-press';
import { createPortal } from 'react-dom';
import { toast as sonner, Toaster as Sonner } from 'sonner';

import { TINTS, type Tone } from './Badge';

export interface ToastOptions {
  description?: string;
  /** How long the toast stays on the screen, in milliseconds. */
  duration?: number;
  action?: { label: string; onClick: () => void };
  /** A new toast replaces the visible toast with the same id. */
  id?: string;
  /** Called when the toast closes, but not when a new toast with the same `id` replaces it. */
  onGone?: () => unknown;
}

/** Maps the `id` of each visible toast to the id that the toast library has given it. */
const shownById = new Map<string, string | number>();

/** All toasts of `toast.invalid` share this id, so that a new one replaces the last instead of piling up. */
export const INVALID = 'invalid';

const show =
  (kind: 'message' | 'success' | 'info' | 'warning' | 'error' | 'loading', duration?: number) =>
  (title: string, { id, onGone, ...options }: ToastOptions = {}) => {
    const leave = () => {
      if (id !== undefined && shownById.get(id) === shown) shownById.delete(id);
      onGone?.();
    };
    const shown = sonner[kind](title, {
      duration,
      // Without these two lines, the new toast would keep the description and the action of the one that it replaces.
      description: undefined,
      action: undefined,
      ...options,
      id: id === undefined ? undefined : shownById.get(id),
      onDismiss: leave,
      onAutoClose: leave,
    });
    if (id !== undefined) shownById.set(id, shown);
  };

export const toast = {
  message: show('message'),
  success: show('success', 2500),
  info: show('info'),
  warning: show('warning'),
  error: show('error', 7000),
  /**
   * Shows an error about missing or invalid input. A new one replaces the last, so that repeated attempts don't fill
   * the screen.
   */
  invalid: (title: string) => show('error', 7000)(title, { id: INVALID }),
  /** Stays until another toast with the same id replaces it, or until `dismiss` is called. */
  loading: show('loading'),
  dismiss: (id: string) => {
    const shown = shownById.get(id);
    if (shown !== undefined) sonner.dismiss(shown);
  },
};

function watchToasts(frame: HTMLElement | null) {
  if (!frame) return undefined;
  const rightEdges = new WeakMap<HTMLElement, number>();
  const observer = new MutationObserver(() => {
    measureRoom(frame);
    for (const notice of frame.querySelectorAll<HTMLElement>('[data-sonner-toast]')) {
      const rightEdge = notice.offsetLeft + notice.offsetWidth;
      if (rightEdges.has(notice) && rightEdges.get(notice) !== rightEdge) markAsMoved(notice);
      rightEdges.set(notice, rightEdge);
    }
  });
  const attributeFilter = ['data-visible', 'data-removed', 'data-front'];
  observer.observe(frame, { subtree: true, childList: true, characterData: true, attributeFilter });
  return () => observer.disconnect();
}

/** Sets the toasts' position in older browsers. In newer ones, the CSS anchors in theme.css do this. */
function measureRoom(frame: HTMLElement) {
  const room = document.querySelector('.notices-place')?.getBoundingClientRect();
  const inset = room && `${room.top + 2}px ${innerWidth - room.right}px auto ${room.left}px`;
  frame.style.setProperty('--notices-inset', inset ?? '');
}

const look = (tone: Tone) => cn(TINTS[tone], '[&>[data-icon]]:text-(--tint)');

/** Shows all toasts. The class `notices` places them where they cover no button. */
export function Toaster() {
  // Render the toasts outside `#root`, because inside it an open dialog would cover them.
  return createPortal(
    <div
      ref={watchToasts}
      data-theme="dark"
      // When the focus leaves a toast, the library returns it to the field that had it before. So give it back to the
      // field that staff have chosen.
      onBlur={({ currentTarget, relatedTarget }) => {
        if (relatedTarget && !currentTarget.contains(relatedTarget)) (relatedTarget as HTMLElement).focus();
      }}
    >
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
            // Long texts are cut after two lines. Hovering or touching the toast shows the rest.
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
