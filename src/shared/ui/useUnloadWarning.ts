import { useEffect, useEffectEvent } from "react";

/**
 * Makes the browser ask the user before unfinished work is lost, for example by a reload or by going back.
 */
export function useUnloadWarning(hasUnsavedWork: () => boolean): void {
  const warn = useEffectEvent((event: Event) => {
    if (hasUnsavedWork()) event.preventDefault();
  });
  useEffect(() => {
    const listen = (event: Event) => warn(event);
    addEventListener("beforeunload", listen);
    return () => removeEventListener("beforeunload", listen);
  }, []);
}
