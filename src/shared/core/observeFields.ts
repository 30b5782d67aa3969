// biome-ignore lint/style/noRestrictedImports: the one place
import { type AnnotationsMap, makeAutoObservable } from "mobx";

/**
 * Lets views follow a state class: what its fields hold, and what its getters make of it. Its methods
 * may be handed on as they are. What a field holds is left alone: a list changes by another one.
 */
export function observeFields<State extends object>(
  state: State,
  exceptions: AnnotationsMap<State, never> = {},
): void {
  makeAutoObservable(state, exceptions, { autoBind: true, deep: false });
}
