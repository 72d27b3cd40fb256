/**
 * Use this as the `ref` of a field or heading that replaces the focused element. The new element then gets the focus as
 * soon as it appears.
 */
export const takeFocus = (element: HTMLElement | null): void => element?.focus();
