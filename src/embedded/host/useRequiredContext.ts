import { type Context, useContext } from "react";

/** Returns the state from a context that the page must provide around this view. Throws if it is missing. */
export function useRequiredContext<State>(
  context: Context<State | undefined>,
  name: string,
): State {
  const state = useContext(context);
  if (state === undefined) throw new Error(`This view needs a ${name} around it.`);
  return state;
}
