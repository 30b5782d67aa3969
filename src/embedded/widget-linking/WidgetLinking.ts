import { toList, toObject, withoutNulls } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { CheckItem } from "../controls/choices/CheckList.tsx";
import { isSameId, type WidgetId } from "../host/HostApi.ts";
import { answerIfDashboardOpen } from "../host/page.ts";
import { buildServerAddress, isTemporaryFailure, request } from "../host/request.ts";
import { applyWidgetAnswer } from "../host/widgets.ts";
import { DialogExchange } from "../window/DialogExchange.ts";

/** A widget or a tab group. */
export interface LinkingItem {
  readonly id: WidgetId;
  readonly widgetId: WidgetId;
  readonly title: string;
  readonly isSource: boolean;
  readonly canBeSource: boolean;
  /** The item is a tab group, which contains other items. */
  readonly isTab: boolean;
  /** The id of the tab group that contains the item. */
  readonly parentId?: WidgetId | undefined;
  /** The ids of the widgets that filter this item. */
  readonly subscriptions: readonly WidgetId[];
}

type Nullable<Fields> = { readonly [Name in keyof Fields]?: Fields[Name] | null };

export interface WidgetLinkingData {
  /** Fields may be missing or null, and then count as empty. */
  readonly items: readonly (Pick<LinkingItem, "id" | "widgetId"> & Nullable<LinkingItem>)[];
  /**
   * The widgets that each source filters. Either a `Map`, or an object with the ids of the sources as names.
   */
  readonly sourceMap?: SourceMap | null;
}

type SourceMap =
  ReadonlyMap<WidgetId, Iterable<WidgetId>> | Readonly<Record<string, Iterable<WidgetId>>>;

const EMPTY_ITEM = {
  title: "",
  isSource: false,
  canBeSource: false,
  isTab: false,
  subscriptions: [],
};

export const LINKING_MODE = { none: 0, source: 1, filtered: 2 } as const;
export type LinkingMode = (typeof LINKING_MODE)[keyof typeof LINKING_MODE];

export interface LinkingEntry extends CheckItem {
  readonly widgetId: WidgetId;
  readonly isTab: boolean;
}

/**
 * The links of a widget. It can filter others by its focused member, or be filtered by them. Some widgets in
 * a dashboard do both, but the dialog can only save one of them. Therefore, existing links stay as they are
 * if the user changes nothing.
 */
export class WidgetLinking {
  readonly #items: readonly LinkingItem[];
  /** The widgets that are filtered by this one. */
  readonly #filteredWidgetIds: readonly WidgetId[];
  readonly #widgetId: WidgetId;
  /**
   * The links that the page has passed to the dialog. Undefined as soon as the server may have other links.
   */
  #saved: Pick<WidgetLinking, "mode" | "checked"> | undefined;
  readonly exchange = new DialogExchange();
  mode: LinkingMode;
  checked: readonly LinkingEntry[];

  constructor(data: WidgetLinkingData, widgetId: WidgetId) {
    this.#items = data.items.map(
      (item) => ({ ...EMPTY_ITEM, ...withoutNulls(item) }) as LinkingItem,
    );
    const sourceMap = data.sourceMap ?? {};
    const sources = sourceMap instanceof Map ? [...sourceMap] : Object.entries(sourceMap);
    this.#filteredWidgetIds = sources.flatMap(([id, ids]) =>
      isSameId(id, widgetId) ? [...ids] : [],
    );
    this.#widgetId = widgetId;
    const { isSource = false, subscriptions = [] } = this.#itemOfThisWidget ?? {};
    const follows = subscriptions.length > 0 ? LINKING_MODE.filtered : LINKING_MODE.none;
    this.mode = isSource ? LINKING_MODE.source : follows;
    this.checked = [];
    observeFields(this);
    this.checked = this.linkableWidgets.filter(({ checked }) => checked);
    this.#saved = { mode: this.mode, checked: this.checked };
  }

  get canBeSource(): boolean {
    return this.#itemOfThisWidget?.canBeSource ?? false;
  }

  /** The widgets that can be linked in the current mode, each below its tab group. */
  get linkableWidgets(): readonly LinkingEntry[] {
    const entries = this.#items
      .filter((item) => !isSameId(item.widgetId, this.#widgetId) && this.#canBeLinked(item))
      .map(({ id, widgetId, title, isTab, parentId }) => ({
        id,
        widgetId,
        text: title,
        isTab,
        parentId: this.#items.find((item) => isSameId(item.id, parentId))?.id,
        checked: includesId(this.#linkedWidgetIds, widgetId),
      }));
    // Called twice, because a tab group may have contained only another tab group that was empty.
    return withoutEmptyTabs(withoutEmptyTabs(entries));
  }

  get areAllChecked(): boolean {
    return this.linkableWidgets.length > 0 && this.checked.length === this.linkableWidgets.length;
  }

  /** Changes the mode, and drops the selection that was made in the previous one. */
  changeMode(mode: LinkingMode): void {
    if (mode === this.mode) return;
    this.mode = mode;
    this.checked = this.linkableWidgets.filter(({ checked }) => checked);
  }

  setCheckedWidgets(checkedWidgets: readonly LinkingEntry[]): void {
    this.checked = checkedWidgets;
  }

  /** Returns whether the links were saved. The page then updates all widgets that they have changed. */
  async save(dashboardSid: string): Promise<boolean> {
    // This widget filters others, and is also filtered by them. A request can only contain one of the two,
    // and would remove the other links.
    if (this.#isSourceAndFiltered && this.#areLinksUnchanged) return true;
    const path = ["api", "dashboards", dashboardSid, "widgets", this.#widgetId, "widget-linking"];
    const body = {
      isSource: this.mode === LINKING_MODE.source,
      widgetIds: [...this.checked.map(({ widgetId }) => widgetId), ...this.#hiddenLinkedWidgetIds],
    };
    return this.exchange.save(async () => {
      const pendingAnswer = request(buildServerAddress(...path), { method: "POST", body }).catch(
        (failure) => {
          // The server may have saved the new links without answering.
          if (isTemporaryFailure(failure)) this.#saved = undefined;
          throw failure;
        },
      );
      const { widgets } = toObject(await answerIfDashboardOpen(pendingAnswer, dashboardSid));
      this.#saved = undefined;
      for (const widget of toList(widgets)) applyWidgetAnswer(widget);
    });
  }

  get #itemOfThisWidget(): LinkingItem | undefined {
    return this.#items.find(({ widgetId }) => isSameId(widgetId, this.#widgetId));
  }

  get #isSourceAndFiltered(): boolean {
    return (
      this.#itemOfThisWidget?.isSource === true && this.#itemOfThisWidget.subscriptions.length > 0
    );
  }

  get #areLinksUnchanged(): boolean {
    if (!this.#saved) return false;
    const { mode, checked } = this.#saved;
    const ids = new Set(this.checked.map(({ id }) => id));
    return (
      mode === this.mode && checked.length === ids.size && checked.every(({ id }) => ids.has(id))
    );
  }

  /** The widgets that are already linked in the current mode. */
  get #linkedWidgetIds(): readonly WidgetId[] {
    if (this.mode === LINKING_MODE.none) return [];
    if (this.mode === LINKING_MODE.filtered) return this.#itemOfThisWidget?.subscriptions ?? [];
    return this.#filteredWidgetIds;
  }

  /**
   * Linked widgets that the dialog doesn't show. Their links are kept, because the user can't have deselected
   * them.
   */
  get #hiddenLinkedWidgetIds(): readonly WidgetId[] {
    const seen = this.linkableWidgets.map(({ widgetId }) => widgetId);
    return this.#linkedWidgetIds.filter((widgetId) => !includesId(seen, widgetId));
  }

  #canBeLinked({ widgetId, isSource, canBeSource, isTab, subscriptions }: LinkingItem): boolean {
    if (includesId(this.#linkedWidgetIds, widgetId)) return true;
    if (this.mode === LINKING_MODE.source) return !isSource;
    const isFree = subscriptions.length === 0;
    return this.mode === LINKING_MODE.filtered && isFree && (canBeSource || isTab);
  }
}

function includesId(ids: readonly WidgetId[], id: WidgetId): boolean {
  return ids.some((other) => isSameId(other, id));
}

function withoutEmptyTabs(entries: readonly LinkingEntry[]): readonly LinkingEntry[] {
  const parents = new Set(entries.map(({ parentId }) => parentId));
  return entries.filter(({ isTab, id }) => !isTab || parents.has(id));
}
