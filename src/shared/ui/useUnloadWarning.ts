import { useEffect, useEffectEvent } from "react";

/**
 * Lets the browser ask the user before unfinished work is lost with the page. This may happen by a reload, by
 * going back, or because a new sign-in is necessary.
 */
export function useUnloadWarning(hasUnsavedWork: () => boolean): void {
  const ask = useEffectEvent((event: Event) => {
    if (hasUnsavedWork()) event.preventDefault();
  });
  useEffect(() => {
    const listen = (event: Event) => ask(event);
    addEventListener("beforeunload", listen);
    return () => removeEventListener("beforeunload", listen);
  }, []);
}
