import { expect } from "vitest";
import { ServerState } from "../../../../sample-server/ServerState.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { ListPicker } from "../../../shared/ui/choices/ListPicker.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { findHeader } from "../../data-grid/columns/findHeader.ts";
import type { GridRow } from "../../data-grid/gridData.ts";
import { canEditWidgetFilters } from "../../filters/canEditWidgetFilters.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { HeaderCard } from "../../interaction/header/HeaderCard.ts";
import { MemberCard } from "../../interaction/member/MemberCard.ts";
import { listBreadcrumbItems } from "../../interaction/path/breadcrumb.ts";
import { DateForm } from "../../interaction/widget/DateForm.ts";
import { DateDialog } from "../../widget-dialogs/dates/DateDialog.ts";
import { GroupByDialog } from "../../widget-dialogs/groups/GroupByDialog.ts";
import { MeasuresDialog } from "../../widget-dialogs/measures/MeasuresDialog.ts";
import type { MeasureEntry } from "../../widget-dialogs/measures/measureEntries.ts";
import { SettingsDialog } from "../../widget-dialogs/settings/SettingsDialog.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Dashboard } from "../Dashboard.ts";
import { waitForAnswers } from "../dashboardFixture.ts";
import { BUTTONS, chooseInPanel, findMap, markRegion, NOT } from "./dashboardChoicesFixture.ts";
import {
  type ChoiceKind,
  currentOf,
  ensureFound,
  isSameChoice,
  listLoaded,
  widgetOf,
} from "./userChoiceFixture.ts";

const AT = { x: 0, y: 0 };
/** To save time, only offer the first members of a widget. */
const MAX_MEMBERS = 8;

/** Taps the members of a widget one after the other, and returns the card of each. */
function* openCards(dashboard: Dashboard, widget: Widget, most?: number): Generator<MemberCard> {
  const taps = widget.properties?.mode === "grid" ? listRows : listPoints;
  for (const tap of taps(dashboard, widget).slice(0, most)) {
    tap();
    const card = dashboard.interaction.findOpenCard(MemberCard);
    if (!card) continue;
    yield card;
    card.panel.discardAndClose();
  }
}

function listRows(dashboard: Dashboard, widget: Widget): readonly (() => void)[] {
  const grid = dashboard.contentOf(widget, GridContent);
  const members = grid.rows.main.filter(({ hostcode }) => hostcode);
  return members.map((row) => () => grid.onRowTap(row, AT));
}

function listPoints(dashboard: Dashboard, widget: Widget): readonly (() => void)[] {
  const chart = dashboard.contentOf(widget, ChartContent);
  const points = chart.chartOptions.series?.[0]?.data ?? [];
  return points.map(
    (_, index) => () => chart.handleTap({ kind: "point", series: 0, index, ...AT }, AT),
  );
}

/** Returns the rows of the first level that can be expanded. */
function listExpandableRows({ rows, supportsRowExpansion }: GridContent): readonly GridRow[] {
  if (!supportsRowExpansion) return [];
  return rows.main.filter(({ groupBy = 1, hostcode, leaf }) => hostcode && !leaf && groupBy === 1);
}

/**
 * An action on the card of a member. Leaves out cells of cross tabs and rows below other rows: drilling into
 * them adds two members to the path, but drilling up removes only one.
 */
const makeCardChoice = (
  id: "drilldown" | "drillup" | "focus",
): Pick<ChoiceKind, "act" | "offer"> => ({
  offer: (dashboard) =>
    listLoaded(dashboard)
      .filter(({ kind }) => kind !== "crosstab")
      .flatMap((widget) =>
        [...openCards(dashboard, widget, MAX_MEMBERS)]
          .filter(({ actions }) => actions.some((action) => action.id === id))
          .filter(({ member: { path = [] } }) => path.length < 2)
          .map(({ member }) => ({ of: widget.title, choice: member.hostCode ?? "" })),
      ),
  act(visit, aim) {
    const dashboard = currentOf(visit);
    for (const card of openCards(dashboard, widgetOf(dashboard, aim))) {
      if (id !== "drillup" && card.member.hostCode !== aim.choice) continue;
      const action = card.actions.find((each) => each.id === id);
      return card.runAction(ensureFound(action, id));
    }
    throw new Error(`${aim.of} does not show ${aim.choice}.`);
  },
});

/** So many members that servers list only some of them. */
const MANY_STORES = new ServerState().company.dimensions.store.members
  .slice(3, 21)
  .map(({ name }) => name)
  .join(", ");
const OWN_MEMBERS: Readonly<Record<string, readonly string[]>> = {
  Store: ["Antwerp, Cork", MANY_STORES, ""],
  Department: ["Garden", ""],
};

/** Returns the widget's own filters. Empty if the user can't change them. */
function listOwnFilters(dashboard: Dashboard, { filters = [] }: Widget): readonly JsonObject[] {
  const isOffered =
    canEditWidgetFilters(dashboard) && dashboard.features.hasFeature("privateCollections");
  const isOwn = ({ group }: JsonObject) => group === "widget" || group === "date";
  return isOffered ? filters.filter((each) => each.type === "filterWidget" && isOwn(each)) : [];
}

const MOVES = ["drillDown", "drillUp", "group", "explore", "path"];
const endFocus = isSameChoice("focus");
/** These choices change the rows of the widget. None of the new rows is focused or expanded. */
const leaveRows: ChoiceKind["replaces"] = (earlier, aim) =>
  endFocus(earlier, aim) || isSameChoice("rows")(earlier, aim);

const listMeasures = ({ groups }: MeasuresDialog) => groups.flatMap(({ rows }) => rows);
/** Without its dates, because a measure is shown for all dates or for none. */
const nameMeasure = ({ exceptionType, measureId }: MeasureEntry) =>
  String(exceptionType || measureId);

const FOR_ALL = "for all, ";
const EXCLUDED = "Excluded - ";

/** Returns the commands in the menus of the widget's path. */
const listCommands = (dashboard: Dashboard, widget: Widget) =>
  listBreadcrumbItems(widget, dashboard).flatMap(({ id: place, commands, text }) => {
    // A drill step and a filter of the dashboard can have the same name.
    const name = place.startsWith("workspace") ? `${FOR_ALL}${text}` : text;
    return commands.flatMap(({ id, createUpdate }) =>
      createUpdate ? [{ choice: `${name}: ${id}`, update: createUpdate }] : [],
    );
  });

function openHeader(dashboard: Dashboard, widget: Widget, dataIndex: string) {
  dashboard.interaction.lastCard?.panel.discardAndClose();
  const grid = dashboard.contentOf(widget, GridContent);
  // Without a menu, a tap on the header would sort the grid.
  if (!findHeader(dataIndex, false, grid.layout, grid.gridData)?.menu.length) return undefined;
  grid.onHeaderTap(dataIndex, AT);
  return dashboard.interaction.findOpenCard(HeaderCard);
}

/** The choices that affect a single widget. */
export const widgetChoices: Readonly<Record<string, ChoiceKind>> = {
  drillDown: { ...makeCardChoice("drilldown"), replaces: leaveRows },
  drillUp: {
    ...makeCardChoice("drillup"),
    replaces: leaveRows,
    reverts: (earlier, aim, later) =>
      isSameChoice("drillDown")(earlier, aim) && !later.some(({ kind }) => MOVES.includes(kind)),
  },
  /** Drills into an area that is marked on the map. */
  drillArea: {
    offer(dashboard) {
      const map = findMap(dashboard);
      return map?.firstBy?.displayText === "Region" ? [{ of: map.title, choice: "" }] : [];
    },
    act: (visit) => markRegion(visit, "drill"),
  },
  focus: {
    ...makeCardChoice("focus"),
    replaces: endFocus,
    reverts: (earlier, aim) => endFocus(earlier, aim) && earlier.choice === aim.choice,
  },

  group: {
    offer: (dashboard) =>
      listLoaded(dashboard).flatMap(({ drillableBys, firstBy, title }) =>
        drillableBys
          .filter(({ displayText }) => displayText !== firstBy?.displayText)
          .map(({ displayText = "" }) => ({ of: title, choice: displayText })),
      ),
    act(visit, aim) {
      const dashboard = currentOf(visit);
      const dialog = new GroupByDialog(visit.app, dashboard, widgetOf(dashboard, aim));
      const row = dialog.listedGroupBys.find(({ displayText }) => displayText === aim.choice);
      return dialog.makeFirstBy(ensureFound(row, aim.choice));
    },
    replaces: leaveRows,
  },

  path: {
    offer: (dashboard) =>
      listLoaded(dashboard).flatMap((widget) =>
        listCommands(dashboard, widget).map(({ choice }) => ({ of: widget.title, choice })),
      ),
    async act(visit, aim) {
      const dashboard = currentOf(visit);
      const widget = widgetOf(dashboard, aim);
      const command = listCommands(dashboard, widget).find(({ choice }) => choice === aim.choice);
      const update = await ensureFound(command, aim.choice).update();
      if (update) await dashboard.update(widget, update);
    },
    reverts(earlier, { choice }) {
      const [name = "", command] = choice.replace(FOR_ALL, "").split(": ");
      const isExcluded = name.startsWith(EXCLUDED);
      const names = name.replace(EXCLUDED, "").split(", ").toSorted().join(", ");
      const { choice: chosen } = BUTTONS[earlier.of] ?? earlier;
      const isSame = chosen === (isExcluded ? NOT : "") + names;
      const isFilter =
        choice.startsWith(FOR_ALL) &&
        ["area", "collection", "filter", "press"].includes(earlier.kind);
      return command === "remove" && isSame && isFilter;
    },
  },

  /** A filter for certain dates is identified by its name and the id of its date setup. */
  ownFilter: {
    offer: (dashboard) =>
      listLoaded(dashboard).flatMap((widget) =>
        listOwnFilters(dashboard, widget).flatMap(({ dateSetupId = "", name }) =>
          (OWN_MEMBERS[String(name)] ?? []).map((choice) => ({
            of: widget.title,
            choice: `${name} ${dateSetupId}: ${choice}`,
          })),
        ),
      ),
    act(visit, aim) {
      const dashboard = currentOf(visit);
      const [filter = "", choice = ""] = aim.choice.split(": ");
      const [of = "", dateSetupId] = filter.split(" ");
      const context = { widget: widgetOf(dashboard, aim), ...(dateSetupId && { dateSetupId }) };
      return chooseInPanel(dashboard, { of, choice }, context);
    },
  },

  ownDates: {
    offer: (dashboard) =>
      listLoaded(dashboard)
        .filter(({ properties }) => properties?.showDateIcon)
        .flatMap(({ title }) => [
          { of: title, choice: "2026-03-01" },
          { of: title, choice: "2026-10-05" },
        ]),
    async act(visit, aim) {
      const dashboard = currentOf(visit);
      const widget = widgetOf(dashboard, aim);
      if (!dashboard.features.hasFeature("newDateSetup")) {
        const form = new DateForm(dashboard, widget);
        form.setDate("date1", aim.choice);
        form.setDate("date2", aim.choice);
        return form.apply();
      }
      const dialog = new DateDialog(visit.app, dashboard, widget, { index: 0 });
      await waitForAnswers();
      ensureFound(dialog.currentSetup?.editor.currentRange, "dates").preset.open();
      const picker = dialog.panel.currentPage;
      if (!(picker instanceof ListPicker)) throw new Error("There are no dates to choose from.");
      // Selects a preset, such as "Yesterday".
      picker.selectOption(
        ensureFound(picker.options.at(aim.choice === "2026-03-01" ? 1 : -2), "dates"),
      );
      await waitForAnswers();
      return dialog.panel.applyAndClose();
    },
    replaces: isSameChoice("ownDates"),
  },

  /**
   * Applies the settings without changing them. Afterwards, the widget has its own prices, because the
   * settings contain them.
   */
  settings: {
    offer: (dashboard) =>
      dashboard.isExplored
        ? listLoaded(dashboard).map(({ title }) => ({ of: title, choice: "" }))
        : [],
    act(visit, aim) {
      const dashboard = currentOf(visit);
      return new SettingsDialog(visit.app, dashboard, widgetOf(dashboard, aim)).apply();
    },
    replaces: isSameChoice("settings"),
  },

  /** Shows or hides a measure. At least one always stays visible. */
  measure: {
    offer: (dashboard, app) =>
      listLoaded(dashboard)
        .filter((widget) => dashboard.isExplored || widget.allowViewerMeasureSelection)
        .flatMap((widget) => {
          const measures = listMeasures(new MeasuresDialog(app, dashboard, widget));
          const shown = new Set(measures.filter(({ isHidden }) => !isHidden).map(nameMeasure));
          return measures
            .map(nameMeasure)
            .filter((name) => shown.size > 1 || !shown.has(name))
            .map((choice) => ({ of: widget.title, choice }));
        }),
    async act(visit, aim) {
      const dashboard = currentOf(visit);
      const dialog = new MeasuresDialog(visit.app, dashboard, widgetOf(dashboard, aim));
      const measure = listMeasures(dialog).find((each) => nameMeasure(each) === aim.choice);
      await dialog.toggleMeasureHidden(ensureFound(measure, aim.choice));
      await dialog.apply();
    },
    reverts: (earlier, aim) =>
      isSameChoice("measure")(earlier, aim) && earlier.choice === aim.choice,
  },

  sort: {
    offer: (dashboard) =>
      listLoaded(dashboard)
        .filter(({ properties }) => properties?.mode === "grid")
        .flatMap((widget) => {
          const { main } = dashboard.contentOf(widget, GridContent).layout;
          return main.columns.map(({ dataIndex = "" }) => ({
            of: widget.title,
            choice: dataIndex,
          }));
        }),
    async act(visit, aim) {
      const dashboard = currentOf(visit);
      const grid = dashboard.contentOf(widgetOf(dashboard, aim), GridContent);
      // Each tap reverses the order.
      const taps = grid.getNextSortDirection(aim.choice) === "ASC" ? 1 : 2;
      for (let tap = 0; tap < taps; tap++) {
        grid.onHeaderTap(aim.choice, AT);
        dashboard.interaction.findOpenCard(HeaderCard)?.sortGrid();
        await waitForAnswers();
      }
    },
  },

  /** Expands or collapses a row of the first level. */
  rows: {
    offer: (dashboard) =>
      listLoaded(dashboard)
        .filter(({ properties }) => properties?.mode === "grid")
        .flatMap((widget) =>
          listExpandableRows(dashboard.contentOf(widget, GridContent))
            .slice(0, MAX_MEMBERS)
            .map(({ hostcode = "" }) => ({ of: widget.title, choice: hostcode })),
        ),
    act(visit, aim) {
      const dashboard = currentOf(visit);
      const grid = dashboard.contentOf(widgetOf(dashboard, aim), GridContent);
      const row = listExpandableRows(grid).find(({ hostcode }) => hostcode === aim.choice);
      grid.onRowTap(ensureFound(row, aim.choice), AT, row?.isExpanded ? "minus" : "plus");
    },
    reverts: (earlier, aim) => isSameChoice("rows")(earlier, aim) && earlier.choice === aim.choice,
  },

  /**
   * Shows or hides a calculated column beside another one, with the menu of that column. Only the server
   * stores this.
   */
  column: {
    offer: (dashboard) =>
      listLoaded(dashboard)
        .filter(({ properties }) => properties?.mode === "grid")
        .flatMap((widget) => {
          const { main } = dashboard.contentOf(widget, GridContent).layout;
          return main.columns.flatMap(({ dataIndex = "" }) => {
            const { switches } = openHeader(dashboard, widget, dataIndex) ?? {};
            const names = switches?.items.map(({ name }) => name) ?? [];
            return names.map((name) => ({ of: widget.title, choice: `${dataIndex} ${name}` }));
          });
        }),
    act(visit, aim) {
      const dashboard = currentOf(visit);
      const [dataIndex = "", name] = aim.choice.split(" ");
      const card = openHeader(dashboard, widgetOf(dashboard, aim), dataIndex);
      const item = card?.switches.items.find((each) => each.name === name);
      card?.toggleSwitch(ensureFound(item, aim.choice));
      card?.apply();
    },
    reverts: (earlier, aim) =>
      isSameChoice("column")(earlier, aim) && earlier.choice === aim.choice,
  },

  explore: {
    offer: (dashboard) =>
      dashboard.isExplored || !dashboard.features.hasFeature("exploreMode")
        ? []
        : listLoaded(dashboard).map(({ title }) => ({ of: title, choice: "" })),
    async act(visit, aim) {
      const dashboard = currentOf(visit);
      await visit.app.dashboards.exploreWidget(widgetOf(dashboard, aim));
      await expect.poll(() => visit.app.dashboards.current).not.toBe(dashboard);
    },
  },
};
