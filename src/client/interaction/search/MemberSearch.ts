import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readObject, readTextOrNumber } from "../../../shared/core/readers.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { findChartKind } from "../../chart-widgets/preparation/chartKinds.ts";
import type { Answer, RequestFields } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { loadAllSelectedMembers } from "../../member-picker/loadAllSelectedMembers.ts";
import type { Member, MemberPage, MemberRequest } from "../../member-picker/MemberList.ts";
import { MemberPicker } from "../../member-picker/MemberPicker.ts";
import { ALL_MEMBERS } from "../../widgets/Filter.ts";
import { viewOf } from "../../widgets/viewOf.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor } from "../../widgets/WidgetHost.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";
import type { InteractionCard } from "../Interaction.ts";
import { isAverageOfAllMembers, type SearchPurpose } from "./SearchPurpose.ts";

const MAX_RESULTS = 1000;

interface SearchAnswer {
  readonly memberSearchResults?: unknown;
  readonly selectedMemberResults?: unknown;
}

interface CardPlacement {
  readonly anchor: Anchor;
  /** The panel of another card in which the search is a page. By default, the search has its own card. */
  readonly panel?: Panel;
}

/** A search for members of a widget. The user can scroll the widget to a member, or select several. */
export class MemberSearch implements InteractionCard, PanelPage {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #purpose: SearchPurpose;
  readonly name = "memberSearchDialog";
  readonly changesOnBack = "drop";
  readonly widget: Widget;
  readonly anchor: Anchor;
  readonly panel: Panel;
  readonly picker: MemberPicker;

  constructor(
    app: App,
    dashboard: Dashboard,
    widget: Widget,
    purpose: SearchPurpose,
    { anchor, panel }: CardPlacement,
  ) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#purpose = purpose;
    this.widget = widget;
    this.anchor = anchor;
    this.picker = new MemberPicker(() => app.texts, {
      ...purpose,
      loadMembers: (request, signal) => this.#requestMembers(request, signal),
      canClearSelection: true,
      mustBeSelectedAlone: (member) => isAverageOfAllMembers(member, app.texts),
      onOpenMember: purpose.canShowInWidget
        ? (member) => void this.showMemberInWidget(member)
        : undefined,
    });
    observeFields(this, { panel: false });
    this.panel = panel ?? new Panel(this);
    void this.picker.load();
  }

  get isChanged(): boolean {
    return this.picker.selection.isChanged;
  }

  /**
   * What happens when the user taps beside the card. Asks before changes are discarded, because such a tap is
   * often a mistake.
   */
  get changesOnDismiss(): "wait" | (() => Promise<boolean>) {
    return this.isChanged ? this.#app.messages.confirmDiscard : "wait";
  }

  /**
   * The text of the button that applies the selection. Undefined if the user can see the members, but not
   * change them.
   */
  get applyButtonText(): string | undefined {
    const { clearText, isReadOnly, submitText } = this.#purpose;
    if (isReadOnly) return undefined;
    const { members, wasInitiallyEmpty } = this.picker.selection;
    return members.length === 0 && !wasInitiallyEmpty ? (clearText ?? submitText) : submitText;
  }

  get canApplySelection(): boolean {
    const { members, wasInitiallyEmpty } = this.picker.selection;
    return members.length > 0 || !wasInitiallyEmpty;
  }

  async apply(): Promise<boolean> {
    if (!(await loadAllSelectedMembers(this.#app, [this.picker]))) return false;
    const { fields, ...update } = this.#purpose.createUpdate(this.picker.selection.members);
    const widget = this.#dashboard.findCurrentWidget(this.widget);
    // Both the chart and the grid of the widget must be loaded again, including the one that is hidden. If a
    // server doesn't send these fields (strict: `leaveOutDirtyFlags`), both already count as outdated.
    if (widget.chartDirty === false) widget.chartDirty = true;
    if (widget.gridDirty === false) widget.gridDirty = true;
    return this.#dashboard.update(widget, {
      ...update,
      fields: { ...this.#commonRequestFields, filterItem: "", ...fields },
    });
  }

  discardChanges(): void {
    this.picker.selection.revertChanges();
  }

  /** Scrolls the widget to a member. No member is pinned afterwards. */
  async showMemberInWidget(member: Member): Promise<void> {
    const { hostCode } = member;
    this.discardChanges();
    // First, apply the changes on earlier pages of the panel. If they were applied later, their answer would
    // scroll the widget back.
    if (this.panel.isChanged) {
      await this.panel.applyAndClose();
      if (this.panel.isOpen) return;
    }
    if (this.#isMapVisible || this.#visibleChart?.alwaysShowsAllMembers)
      return this.#openMemberCard(member);
    const isDone = await this.#dashboard.update(this.widget, {
      parameters: { searchedMembersByKeyDimension: {} },
      oneTimeParameters: {
        goToHostcode: hostCode,
        goToKeyDimension: this.widget.context?.selectedFirstBy,
      },
      fields: { fullWidgetRefresh: false },
      mergeOptions: { showsSearchedMember: true },
    });
    if (isDone) this.panel.close();
  }

  /** Whether the user sees a map. A map can't scroll to a member. */
  get #isMapVisible(): boolean {
    const shown = viewOf(this.widget);
    return (
      widgetTypeOf(this.widget).isMap === true && typeof shown === "object" && shown.view !== "grid"
    );
  }

  get #visibleChart(): ChartContent | undefined {
    const shown = viewOf(this.widget);
    const isChart = typeof shown === "object" && findChartKind(shown.view) !== undefined;
    return isChart ? this.#dashboard.contentOf(this.widget, ChartContent) : undefined;
  }

  /** Opens the card of the member, as a tap on the member does. */
  #openMemberCard({ hostCode, name }: Member): void {
    this.panel.close();
    if (this.#visibleChart?.tapMember(hostCode, this.anchor)) return;
    const { dimId, keyId } = this.widget.firstBy ?? {};
    const ids = { ...(keyId !== undefined && { keyId }), ...(dimId !== undefined && { dimId }) };
    const member = { hostCode, name, ...ids, dataFields: [] };
    this.#dashboard.events.fireEvent("membertap", this.widget, member, this.anchor);
  }

  get #commonRequestFields(): RequestFields {
    const mode = this.widget.properties?.mode || "other";
    return {
      includeFilters: false,
      maxResults: MAX_RESULTS,
      mode: mode.charAt(0).toUpperCase() + mode.slice(1),
    };
  }

  async #requestMembers(request: MemberRequest, signal: AbortSignal): Promise<Answer<MemberPage>> {
    const { settings, text } = request;
    const { filterItem } = this.#purpose;
    const answer = await this.#dashboard.requestData<SearchAnswer>(
      {
        ...this.#commonRequestFields,
        widgetId: Number(filterItem?.widgetId ?? this.widget.id),
        filterItem: filterItem ? JSON.stringify(filterItem) : "",
        memberSearchText: text,
        isBeginsWith: settings.searchType === "start",
        isCaseSensitive: settings.caseSensitive,
        isHostCodeSearch: settings.viewBy === "1",
      },
      { mask: false, signal },
    );
    if (!answer.ok) return answer;
    const { memberSearchResults, selectedMemberResults } = answer.data ?? {};
    const members = readNamedMembers(memberSearchResults) ?? [];
    // Some servers leave this list out when the user searches for a text (strict: `leaveOutSelectedMembers`).
    const selected = readNamedMembers(selectedMemberResults);
    return { ok: true, data: { members, ...(selected && { selected }) } };
  }
}

/** Whether the user can search for the members by which the widget is grouped. */
export function canSearchMembers(
  widget: Widget,
  { disabledActions, features, isReadOnly }: Dashboard,
) {
  const groupBy = widget.firstBy;
  const hasFeature = features.hasFeature("widgetMemberSearch");
  if (!groupBy || !hasFeature || isReadOnly || disabledActions.search) return false;
  if (typeof groupBy.collectionId === "string") return false;
  return !(features.hasFeature("newBreadcrumb") && widget.showsSingleMember);
}

const readFoundMembers = readList(
  readObject({ hostCode: readTextOrNumber, name: readTextOrNumber }, "hostCode"),
);

function readNamedMembers(data: unknown): readonly Member[] | undefined {
  return readFoundMembers(data)
    ?.filter(({ hostCode }) => hostCode !== ALL_MEMBERS)
    .map(({ hostCode, name }) => ({ hostCode, name: name || `[${hostCode}]` }));
}
