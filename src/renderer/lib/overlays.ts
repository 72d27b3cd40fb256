/** `:not(…)` leaves out drop-down lists that are closed, because they stay in the document. */
const OPEN_OVERLAYS = ':is([role=dialog], [role=alertdialog], [role=menu], [role=listbox]):not([data-closed] *)';

/** Keyboard shortcuts must do nothing while this is true: opening another page would lose a half-filled form. */
export const isOverlayOpen = (): boolean => document.querySelector(OPEN_OVERLAYS) !== null;
