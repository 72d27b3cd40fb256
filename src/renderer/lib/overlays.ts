const OVERLAYS = '[role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/** Whatever lies over the page takes the keys: one of the page's own would throw away what is half typed there. */
export const isOverlayOpen = (): boolean => document.querySelector(OVERLAYS) !== null;
