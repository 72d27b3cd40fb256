import { useEffect, useState } from 'react';

/** True once `busy` has been true for 2.5 seconds: the moment to explain to the user why it takes so long. */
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
