const OVERLAYS = '[role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/**
 * True while a dialog, a menu or a list is open above the page. Keyboard shortcuts of the page must then do nothing:
 * one that opens another page would lose a half-filled form.
 */
export const isOverlayOpen = (): boolean => document.querySelector(OVERLAYS) !== null;
