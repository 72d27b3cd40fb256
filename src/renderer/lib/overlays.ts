const OVERLAYS = '[role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/** Keyboard shortcuts must do nothing while this is true: opening another page would lose a half-filled form. */
export const isOverlayOpen = (): boolean => document.querySelector(OVERLAYS) !== null;
