import { useEffect } from 'react';

/** Switches the whole window to the dark theme, including its popups, while the calling page is shown. */
export function useDarkTheme(): void {
  useEffect(() => {
    document.documentElement.dataset.theme = 'dark';
    return () => {
      delete document.documentElement.dataset.theme;
    };
  }, []);
}
