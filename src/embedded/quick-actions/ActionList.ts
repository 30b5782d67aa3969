import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { settleFailure } from "../host/failures.ts";
import { request } from "../host/request.ts";
import { kinds } from "./kinds.ts";
import { type DispatchedAction, type QuickAction, readQuickActions } from "./QuickAction.ts";

/** It lies at the root of the site, wherever the page does. */
const ADDRESS = "/api/quickactions/list";
/** These only follow others. */
const HIDDEN = "hidden";

interface ActionOption extends Option {
  readonly action: QuickAction;
}

interface ActionGroup {
  readonly label: string;
  readonly options: readonly ActionOption[];
}

/** All actions that the server knows. */
export class ActionList {
  availableQuickActions: readonly QuickAction[] = [];
  isLoading = false;
  /** Why there are none. */
  message: string | undefined = undefined;
  #loading: Promise<void> | undefined;

  constructor() {
    observeFields(this);
  }

  /** Asks once. After a failure, the next opening of the picker asks again. */
  load(): Promise<void> {
    this.#loading ??= this.#load();
    return this.#loading;
  }

  async #load(): Promise<void> {
    this.isLoading = true;
    this.message = undefined;
    try {
      const { quickActions } = toObject(await request(ADDRESS));
      const isKnown = ({ key }: QuickAction) => Object.hasOwn(kinds, key);
      this.availableQuickActions = (readQuickActions(quickActions) ?? []).filter(isKnown);
    } catch (failure) {
      this.message = settleFailure(failure);
    }
    this.isLoading = false;
    if (this.availableQuickActions.length === 0) this.#loading = undefined;
  }

  /** What users can begin with, in the order in which it came. */
  group(hasWidget: boolean): readonly ActionGroup[] {
    const groups = new Map<string, ActionOption[]>();
    for (const [index, action] of this.availableQuickActions.entries()) {
      const { group = "", label = "", isWidgetAction } = action;
      if (group === HIDDEN || (isWidgetAction && !hasWidget)) continue;
      groups.set(group, [...(groups.get(group) ?? []), { value: String(index), label, action }]);
    }
    return [...groups].map(([label, options]) => ({ label, options }));
  }

  find({ key, subKey = "" }: DispatchedAction): QuickAction | undefined {
    return this.availableQuickActions.find(
      (action) => action.key === key && (action.subKey ?? "") === subKey,
    );
  }

  /** The actions that follow one. */
  findStacked({ actionStack = [] }: QuickAction): readonly QuickAction[] {
    return actionStack.flatMap(
      (key) => this.availableQuickActions.find((action) => action.key === key) ?? [],
    );
  }
}
