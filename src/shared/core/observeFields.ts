// biome-ignore lint/style/noRestrictedImports: the only import of makeAutoObservable
import { type AnnotationsMap, makeAutoObservable } from "mobx";

/**
 * Makes the fields and getters of a class observable for views. Its methods are bound, so they can be passed
 * as callbacks. Changes within a field's value are not noticed: to change a list, assign a new one.
 */
export function observeFields<State extends object>(
  state: State,
  exceptions: AnnotationsMap<State, never> = {},
): void {
  makeAutoObservable(state, exceptions, { autoBind: true, deep: false });
}
