import { useEffect, useRef } from "react";

/** Tells that a view is gone for good, whoever has closed its window. `onLeave` stays the same. */
export function useLeaving(onLeave: () => void): void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => {
    // While developing, React takes each view away once and puts it back at once.
    clearTimeout(timer.current);
    return () => {
      timer.current = setTimeout(onLeave);
    };
  }, [onLeave]);
}
