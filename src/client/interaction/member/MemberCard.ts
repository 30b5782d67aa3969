import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { decodePath } from "../../data-grid/rows/memberPaths.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { ALL_MEMBERS } from "../../widgets/Filter.ts";
import type { MemberField, TappedMember } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor, WidgetHost } from "../../widgets/WidgetHost.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import { isDrillDownAllowed, isDrillUpAllowed } from "../drill/allowedDrills.ts";
import { createDrillStep, createFocusStep, upLevelStep } from "../drill/steps.ts";
import type { Interaction } from "../Interaction.ts";
import { listMemberNames } from "./listMemberNames.ts";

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
  /** The id of the image that shows the value as a barcode. Undefined if there is no barcode. */
  readonly barcodeId?: string;
  /** Opens a page with the members that this figure counts. */
  readonly openCountedMembers?: () => void;
}

/** Figures under a common title. The title may be empty. */
interface FigureGroup {
  readonly title: string;
  readonly figures: readonly MemberFigure[];
}

/**
 * The card that opens when the user taps a member. It shows the member's figures, and the commands to drill
 * into it.
 */
export class MemberCard implements PanelPage {
  readonly name = "memberInfo";
  readonly widget: Widget;
  readonly member: TappedMember;
  readonly anchor: Anchor;
  readonly panel = new Panel(this);
  readonly #host: WidgetHost;
  readonly #interaction: Interaction;
  /**
   * The member's figures. Empty if they are outdated, because the card isn't updated when new figures arrive.
   */
  readonly #dataFields: TappedMember["dataFields"];

  constructor(
    host: Dashboard,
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
    this.#dataFields = host.isOutdated(widget) ? [] : member.dataFields;
    observeFields(this);
  }

  /** What the card shows: first the name of the member, then its figures. */
  get figureGroups(): readonly FigureGroup[] {
    const { texts } = this.#host;
    const memberNames = listMemberNames(this.widget, this.member, texts).filter(({ name }) => name);
    const code = this.#hostCodeToShow;
    const codeFigures = code === undefined ? [] : [{ label: texts.INTERNAL_ID, value: code }];
    const nameFigures: readonly MemberFigure[] = memberNames.map(({ label, name }) => ({
      label,
      value: name,
      isMain: true,
    }));
    // Insert the member's code below its name.
    const nameIndex = memberNames.findLastIndex(({ name }) => name === this.member.name);
    const firstFigures: MemberFigure[] = nameFigures.toSpliced(
      nameIndex < 0 ? nameFigures.length : nameIndex + 1,
      0,
      ...codeFigures,
    );
    const groups = [{ title: "", figures: firstFigures }];
    for (const entry of this.#dataFields) {
      if ("groupName" in entry) groups.push({ title: entry.groupName, figures: [] });
      else groups.at(-1)?.figures.push(this.#createFigure(entry));
    }
    return groups.filter(({ figures }) => figures.length > 0);
  }

  #createFigure(field: MemberField): MemberFigure {
    const { disabledActions, isOffline } = this.#host;
    const canOpen = field.isSelectable && !disabledActions.drilling && !isOffline;
    const figure = {
      label: field.fieldName,
      value: field.fieldValue,
      ...(field.renderBarcode === true && { barcodeId: `${field.columnId}-barcode` }),
    };
    return canOpen
      ? { ...figure, openCountedMembers: () => void this.#openCountedMembers(field) }
      : figure;
  }

  /** The card stays open until the members that the figure counts have loaded. */
  async #openCountedMembers(field: MemberField): Promise<void> {
    const { memberGrid } = this.#interaction;
    if (await memberGrid.openCountedMembers(this.widget, this.member, field)) this.panel.close();
  }

  /**
   * The host code of the member. Undefined if the card already shows it, or if the widget is grouped by
   * collections, which have no code.
   */
  get #hostCodeToShow(): string | undefined {
    const { hostCode } = this.member;
    const { INTERNAL_ID } = this.#host.texts;
    const isAlreadyShown = this.#dataFields.some(
      (each) => "fieldName" in each && each.fieldName === INTERNAL_ID,
    );
    const [firstBy] = this.widget.drillableBys;
    const isOfCollection = typeof firstBy?.collectionId === "string" && hostCode !== "";
    return isAlreadyShown || isOfCollection || hostCode === ALL_MEMBERS ? undefined : hostCode;
  }

  get actions(): readonly MemberAction[] {
    if (this.#host.isReadOnly) return [];
    return [...this.#drillActions, ...this.#expansionActions, ...this.#focusActions];
  }

  get #drillActions(): readonly MemberAction[] {
    const { member, widget } = this;
    const { disabledActions, parameters, texts } = this.#host;
    const steps = parameters.getWidgetParameter(widget.id, "downLevels");
    const isDisabled = disabledActions.drilling ?? false;
    const up: MemberAction = {
      id: "drillup",
      icon: "uparrowg.svg",
      text: texts.UP_LEVEL,
      isDisabled,
      run: () => this.#applyStep(upLevelStep),
    };
    const upActions = isDrillUpAllowed(widget, member.row, steps) ? [up] : [];
    const step = this.#canDrillDown && createDrillStep(widget, member);
    if (!step) return upActions;
    const down: MemberAction = {
      id: "drilldown",
      icon: "downarrowg.svg",
      text: texts.IDS_DLG_TTL_DOWNLEVEL,
      isDisabled,
      run: () => this.#applyStep(step),
    };
    return [...upActions, down];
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

  /**
   * The command that focuses the member, so that linked widgets show it. Empty if no widget is linked to this
   * one.
   */
  get #focusActions(): readonly MemberAction[] {
    const { features, texts, widgets } = this.#host;
    const isFollowed = widgets.some((each) => each.isLinkedTo(this.widget));
    const step = createFocusStep(this.member);
    if (!step || !isFollowed || !features.hasFeature("widgetLinking")) return [];
    const text = this.member.row?.isFocused ? texts.IDS_BTN_UNFOCUS : texts.IDS_BTN_FOCUS;
    const run = () => this.#applyStep(step);
    return [{ id: "focus", icon: "maxg.svg", text, run }];
  }

  get #canDrillDown(): boolean {
    return isDrillDownAllowed(this.widget, this.member.row);
  }

  /** Highlights the member in its widget until the returned function is called. */
  highlightMember(): () => void {
    const { row } = this.member;
    if (!row) return this.#highlightInChart();
    const { selection } = this.#host.contentOf(this.widget, GridContent);
    selection.rowWithOpenPanel = row;
    return () => {
      selection.rowWithOpenPanel = undefined;
    };
  }

  #highlightInChart(): () => void {
    const chart = this.#host.contentOf(this.widget, ChartContent);
    chart.memberWithOpenPanel = this.member;
    return () => {
      chart.memberWithOpenPanel = undefined;
    };
  }

  /**
   * Opens the notes about the member. Offline, opens those about the dashboard. Undefined if there are no
   * notes to show.
   */
  get openKnowledgePanel(): (() => void) | undefined {
    const { knowledge, openKnowledgePanel } = this.#interaction;
    const isAboutMember = knowledge.isIdentifiableMember(this.widget, this.member);
    if (!isAboutMember || knowledge.allowedTabs.length === 0) return undefined;
    return () => {
      this.panel.close();
      void openKnowledgePanel("memberInfoTab");
    };
  }

  /** Runs a command. Closes the card first, because the command changes the dashboard behind it. */
  runAction({ run }: MemberAction): void {
    if (!this.panel.isOpen) return;
    this.panel.close();
    run();
  }

  #applyStep(downLevel: DownLevel): void {
    const fields = { changeBy: "true" };
    void this.#host.update(this.widget, { downLevel, fields, affectsOtherWidgets: true });
  }
}
