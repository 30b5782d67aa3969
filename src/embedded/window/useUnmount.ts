import { useEffect, useRef } from "react";

/**
 * Calls `onUnmount` when the view has been unmounted for good. `onUnmount` must not change between renders.
 */
export function useUnmount(onUnmount: () => void): void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => {
    // In development, React unmounts each view once and mounts it again at once. Don't call `onUnmount` then.
    clearTimeout(timer.current);
    return () => {
      timer.current = setTimeout(onUnmount);
    };
  }, [onUnmount]);
}
