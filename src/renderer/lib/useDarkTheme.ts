import { useEffect } from 'react';

/** Turns the whole window dark, popups included, for as long as the calling screen is shown. */
export function useDarkTheme(): void {
  useEffect(() => {
    document.documentElement.dataset.theme = 'dark';
    return () => {
      delete document.documentElement.dataset.theme;
    };
  }, []);
}
