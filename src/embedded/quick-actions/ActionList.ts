import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { getMessageOrRedirect } from "../host/failures.ts";
import { request } from "../host/request.ts";
import { actionKinds } from "./actionKinds.ts";
import { type DispatchedAction, type QuickAction, readQuickActions } from "./QuickAction.ts";

/** Relative to the root of the site, not to the page. */
const LIST_ADDRESS = "/api/quickactions/list";
/** The group of actions that only run after others. The user can't choose them. */
const HIDDEN_GROUP = "hidden";

interface ActionOption extends Option {
  readonly action: QuickAction;
}

interface ActionGroup {
  readonly label: string;
  readonly options: readonly ActionOption[];
}

/** All actions that the server offers. */
export class ActionList {
  availableQuickActions: readonly QuickAction[] = [];
  isLoading = false;
  /** The error message if the actions could not be loaded. */
  message: string | undefined = undefined;
  #loading: Promise<void> | undefined;

  constructor() {
    observeFields(this);
  }

  /** Loads the list only once. After a failure, it is loaded again when the picker opens the next time. */
  load(): Promise<void> {
    this.#loading ??= this.#fetchActions();
    return this.#loading;
  }

  async #fetchActions(): Promise<void> {
    this.isLoading = true;
    this.message = undefined;
    try {
      const { quickActions } = toObject(await request(LIST_ADDRESS));
      const isKnown = ({ key }: QuickAction) => Object.hasOwn(actionKinds, key);
      this.availableQuickActions = (readQuickActions(quickActions) ?? []).filter(isKnown);
    } catch (failure) {
      this.message = getMessageOrRedirect(failure);
    }
    this.isLoading = false;
    if (this.availableQuickActions.length === 0) this.#loading = undefined;
  }

  /** Returns the actions that the user can choose, in the server's order. */
  listSelectableGroups(isWidgetSelected: boolean): readonly ActionGroup[] {
    const groups = new Map<string, ActionOption[]>();
    for (const [index, action] of this.availableQuickActions.entries()) {
      const { group = "", label = "", isWidgetAction } = action;
      if (group === HIDDEN_GROUP || (isWidgetAction && !isWidgetSelected)) continue;
      groups.set(group, [...(groups.get(group) ?? []), { value: String(index), label, action }]);
    }
    return [...groups].map(([label, options]) => ({ label, options }));
  }

  findAction({ key, subKey = "" }: DispatchedAction): QuickAction | undefined {
    return this.availableQuickActions.find(
      (action) => action.key === key && (action.subKey ?? "") === subKey,
    );
  }

  findFollowingActions({ actionStack = [] }: QuickAction): readonly QuickAction[] {
    return actionStack.flatMap(
      (key) => this.availableQuickActions.find((action) => action.key === key) ?? [],
    );
  }
}
