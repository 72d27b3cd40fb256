import { useEffect, useState } from 'react';

/** Whether something has been going on for so long that people want to know why. */
export function useTakesLong(busy: boolean): boolean {
  const [takesLong, setTakesLong] = useState(false);
  useEffect(() => {
    if (!busy) return;
    const timer = setTimeout(() => setTakesLong(true), 2500);
    return () => {
      clearTimeout(timer);
      setTakesLong(false);
    };
  }, [busy]);
  return takesLong;
}
