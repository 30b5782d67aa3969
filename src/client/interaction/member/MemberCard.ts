import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { decodePath } from "../../data-grid/rows/paths.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { ALL_MEMBERS } from "../../widgets/Filter.ts";
import type { MemberField, TappedMember } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor, WidgetHost } from "../../widgets/WidgetHost.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import { isDrillDownAllowed, isDrillUpAllowed } from "../drill/allowedDrills.ts";
import { drillStep, focusStep, upLevelStep } from "../drill/steps.ts";
import type { Interaction } from "../Interaction.ts";
import { headingsOf } from "./memberHeading.ts";

interface MemberAction {
  readonly id: "drillup" | "drilldown" | "expand" | "collapse" | "focus";
  readonly icon: string;
  readonly text: string;
  readonly isDisabled?: boolean;
  readonly run: () => void;
}

interface MemberFigure {
  readonly label: string;
  readonly value: string;
  readonly isMain?: boolean;
  /** The id of the image that shows the value as a barcode, if any. */
  readonly barcodeId?: string;
  /** Opens the list of members behind this figure. */
  readonly open?: () => void;
}

/** Figures with a common title, which may be empty. */
interface FigureGroup {
  readonly title: string;
  readonly figures: readonly MemberFigure[];
}

/** The card of a tapped member. It shows the figures of the member, and the commands to drill into it. */
export class MemberCard implements PanelPage {
  readonly name = "memberInfo";
  readonly widget: Widget;
  readonly member: TappedMember;
  readonly anchor: Anchor;
  readonly panel = new Panel(this);
  readonly #host: WidgetHost;
  readonly #interaction: Interaction;

  constructor(
    host: WidgetHost,
    widget: Widget,
    member: TappedMember,
    anchor: Anchor,
    interaction: Interaction,
  ) {
    this.#host = host;
    this.#interaction = interaction;
    this.widget = widget;
    this.member = member;
    this.anchor = anchor;
    observeFields(this);
  }

  /** The first group contains the name of the member. Its figures follow. */
  get figures(): readonly FigureGroup[] {
    const { texts } = this.#host;
    const headings = headingsOf(this.widget, this.member, texts).filter(({ name }) => name);
    const code = this.#internalId;
    const id = code === undefined ? [] : [{ label: texts.INTERNAL_ID, value: code }];
    const names: readonly MemberFigure[] = headings.map(({ label, name }) => ({
      label,
      value: name,
      isMain: true,
    }));
    // Put the code below the name to which it belongs.
    const place = headings.findLastIndex(({ name }) => name === this.member.name);
    const first: MemberFigure[] = names.toSpliced(place < 0 ? names.length : place + 1, 0, ...id);
    const groups = [{ title: "", figures: first }];
    for (const entry of this.member.dataFields) {
      if ("groupName" in entry) groups.push({ title: entry.groupName, figures: [] });
      else groups.at(-1)?.figures.push(this.#describeFigure(entry));
    }
    return groups.filter(({ figures }) => figures.length > 0);
  }

  #describeFigure(field: MemberField): MemberFigure {
    const { disabled, isOffline } = this.#host;
    const canOpen = field.isSelectable && !disabled.drilling && !isOffline;
    const figure = {
      label: field.fieldName,
      value: field.fieldValue,
      ...(field.renderBarcode === true && { barcodeId: `${field.columnId}-barcode` }),
    };
    return canOpen ? { ...figure, open: () => void this.#openMembers(field) } : figure;
  }

  /** The card stays open until the members have loaded. */
  async #openMembers(field: MemberField): Promise<void> {
    const { spawning } = this.#interaction;
    if (await spawning.openMembersOfFigure(this.widget, this.member, field)) this.panel.close();
  }

  /**
   * The member's code. Undefined if the card already shows it, or if the widget is grouped by collections,
   * which have no code.
   */
  get #internalId(): string | undefined {
    const { dataFields, hostCode } = this.member;
    const { INTERNAL_ID } = this.#host.texts;
    const isTold = dataFields.some((each) => "fieldName" in each && each.fieldName === INTERNAL_ID);
    const [firstBy] = this.widget.drillableBys;
    const isOfCollection = typeof firstBy?.collectionId === "string" && hostCode !== "";
    return isTold || isOfCollection || hostCode === ALL_MEMBERS ? undefined : hostCode;
  }

  get actions(): readonly MemberAction[] {
    if (this.#host.isReadOnly) return [];
    return [...this.#drillActions, ...this.#expansionActions, ...this.#focusActions];
  }

  get #drillActions(): readonly MemberAction[] {
    const { member, widget } = this;
    const { disabled, parameters, texts } = this.#host;
    const steps = parameters.getWidgetParameter(widget.id, "downLevels");
    const isDisabled = disabled.drilling ?? false;
    const up: MemberAction = {
      id: "drillup",
      icon: "uparrowg.svg",
      text: texts.UP_LEVEL,
      isDisabled,
      run: () => this.#drill(upLevelStep),
    };
    const above = isDrillUpAllowed(widget, member.row, steps) ? [up] : [];
    const step = this.#canDrillDown && drillStep(widget, member);
    if (!step) return above;
    const down: MemberAction = {
      id: "drilldown",
      icon: "downarrowg.svg",
      text: texts.IDS_DLG_TTL_DOWNLEVEL,
      isDisabled,
      run: () => this.#drill(step),
    };
    return [...above, down];
  }

  get #expansionActions(): readonly MemberAction[] {
    const { row } = this.member;
    const path = decodePath(row?.path);
    const { features, texts } = this.#host;
    if (!row || !path || !features.hasFeature("gridExpansion")) return [];
    const grid = this.#host.contentOf(this.widget, GridContent);
    if (row.isExpanded) {
      const run = () => grid.collapseRows([path]);
      return [{ id: "collapse", icon: "ming.svg", text: texts.IDS_MENU_COLLAPSE, run }];
    }
    if (!this.#canDrillDown) return [];
    const run = () => void grid.expandRows([path]);
    return [{ id: "expand", icon: "maxg.svg", text: texts.IDS_MENU_EXPAND, run }];
  }

  /** Only members of a widget to which other widgets are linked can be focused. */
  get #focusActions(): readonly MemberAction[] {
    const { features, texts, widgets } = this.#host;
    const isFollowed = widgets.some((each) => each.isLinkedTo(this.widget));
    const step = focusStep(this.member);
    if (!step || !isFollowed || !features.hasFeature("widgetLinking")) return [];
    const text = this.member.row?.isFocused ? texts.IDS_BTN_UNFOCUS : texts.IDS_BTN_FOCUS;
    const run = () => this.#drill(step);
    return [{ id: "focus", icon: "maxg.svg", text, run }];
  }

  get #canDrillDown(): boolean {
    return isDrillDownAllowed(this.widget, this.member.row);
  }

  /** Highlights the member in its widget until the returned function is called. */
  highlight(): () => void {
    const { row } = this.member;
    if (!row) return this.#highlightInChart();
    const { selection } = this.#host.contentOf(this.widget, GridContent);
    selection.openedRow = row;
    return () => {
      selection.openedRow = undefined;
    };
  }

  #highlightInChart(): () => void {
    const chart = this.#host.contentOf(this.widget, ChartContent);
    chart.openedMember = this.member;
    return () => {
      chart.openedMember = undefined;
    };
  }

  /**
   * Opens the notes about the member, or offline those about the dashboard. Undefined if there are none to
   * show.
   */
  get openKnowledge(): (() => void) | undefined {
    const { knowledge, openKnowledge } = this.#interaction;
    const isAboutMember = knowledge.isAboutMember(this.widget, this.member);
    if (!isAboutMember || knowledge.tabs.length === 0) return undefined;
    return () => {
      this.panel.close();
      void openKnowledge("memberInfoTab");
    };
  }

  /** Closes the card first, because the action changes the dashboard behind it. */
  perform({ run }: MemberAction): void {
    if (!this.panel.isOpen) return;
    this.panel.close();
    run();
  }

  #drill(downLevel: DownLevel): void {
    const fields = { widgetId: undefined, changeBy: "true" };
    void this.#host.update(this.widget, { downLevel, fields });
  }
}
