import { useEffect, useEffectEvent } from "react";

/**
 * Has the browser ask before the page goes, and unfinished work with it: by a reload, by Back, or as
 * the session has ended and the sign-in is to follow.
 */
export function useUnloadQuestion(hasWork: () => boolean): void {
  const ask = useEffectEvent((event: Event) => {
    if (hasWork()) event.preventDefault();
  });
  useEffect(() => {
    const listen = (event: Event) => ask(event);
    addEventListener("beforeunload", listen);
    return () => removeEventListener("beforeunload", listen);
  }, []);
}
