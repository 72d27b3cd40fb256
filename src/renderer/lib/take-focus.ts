/** Pass this as `ref` to an element that must get the focus when it appears. */
export const takeFocus = (element: HTMLElement | null): void => element?.focus();

/** Call this before a keyboard shortcut leaves the page: some fields only save what was typed when they lose the focus. */
export const leaveField = (): void => (document.activeElement as HTMLElement | null)?.blur();
