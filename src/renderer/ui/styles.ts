/** Class names that several components of `ui` share. Pages use those components instead of these classes. */

export const POPUP_MOTION =
  'origin-(--transform-origin) transition-[opacity,transform] duration-100 data-ending-style:scale-97 data-ending-style:opacity-0 data-starting-style:scale-97 data-starting-style:opacity-0';

export const POPUP = `rounded-lg border border-line bg-surface text-ink shadow-md outline-none ${POPUP_MOTION}`;

export const LIST_ITEM =
  'flex min-h-11 w-full items-center gap-2.5 rounded-md px-3 py-2 text-left text-base outline-none select-none data-disabled:pointer-events-none data-disabled:opacity-45 data-highlighted:bg-brand/10';

export const CONTROL =
  'h-11 w-full min-w-0 rounded-md border border-line-strong bg-surface px-3 text-base text-ink outline-none transition-[border-color,box-shadow] placeholder:text-muted placeholder-shown:text-ellipsis focus-visible:border-brand focus-visible:ring-3 focus-visible:ring-focus/40 disabled:bg-sunken disabled:text-muted data-invalid:border-danger data-popup-open:border-brand';

export const CONTROL_LARGE = 'h-14 px-4 text-xl font-semibold placeholder:font-normal';
