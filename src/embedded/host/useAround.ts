import { type Context, useContext } from "react";

/** The state that a page has put around a view which can't do without it. */
export function useAround<State>(context: Context<State | undefined>, name: string): State {
  const state = useContext(context);
  if (state === undefined) throw new Error(`This view needs a ${name} around it.`);
  return state;
}
