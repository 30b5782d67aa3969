import { expect } from "vitest";
import { ListPicker } from "../../../shared/ui/choices/ListPicker.ts";
import type { App } from "../../app/App.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { findHeader } from "../../data-grid/columns/findHeader.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { HeaderCard } from "../../interaction/header/HeaderCard.ts";
import { MemberCard } from "../../interaction/member/MemberCard.ts";
import { describeBreadcrumb } from "../../interaction/path/breadcrumb.ts";
import { DateForm } from "../../interaction/widget/DateForm.ts";
import { DateDialog } from "../../widget-dialogs/dates/DateDialog.ts";
import { GroupsDialog } from "../../widget-dialogs/groups/GroupsDialog.ts";
import type { MeasureEntry } from "../../widget-dialogs/measures/entries.ts";
import { MeasuresDialog } from "../../widget-dialogs/measures/MeasuresDialog.ts";
import { SettingsDialog } from "../../widget-dialogs/settings/SettingsDialog.ts";
import { ButtonWidget } from "../../widgets/button/ButtonWidget.ts";
import type { Filter } from "../../widgets/Filter.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Dashboard } from "../Dashboard.ts";
import { type openSample, settle } from "../dashboardFixture.ts";

export type Visit = Awaited<ReturnType<typeof openSample>>;

/** What somebody chooses, in words that mean the same whenever the dashboard is open. */
export interface Deed {
  readonly kind: string;
  /** The title of a filter or widget. */
  readonly of: string;
  /** The code of a member, names of members, a date, or what else there is to choose from. */
  readonly choice: string;
}

type Aim = Omit<Deed, "kind">;

interface Kind {
  /** All that can be chosen just now. */
  readonly offer: (dashboard: Dashboard, app: App) => readonly Aim[];
  readonly act: (visit: Visit, aim: Aim) => unknown;
  /** Whether it takes the place of what was chosen before. */
  readonly replaces?: (earlier: Deed, aim: Aim) => boolean;
  /** Whether it takes that back, and no more. `later` are those in between. */
  readonly undoes?: (earlier: Deed, aim: Aim, later: readonly Deed[]) => boolean;
}

const AT = { x: 0, y: 0 };
/** To choose from, the first ones of a widget will do. */
const MOST_MEMBERS = 8;
const NOT = "all but ";
/** Members by which dashboards are filtered here. */
const MEMBERS: Readonly<Record<string, readonly string[]>> = {
  Region: ["Ireland", "Benelux", "France", "France, Ireland", `${NOT}France`, ""],
  Store: ["Antwerp", "Cork", "Antwerp, Cork", ""],
  Department: ["Garden", "Kitchen", ""],
};
/** What the buttons of the sample dashboard set. */
const BUTTONS: Readonly<Record<string, Aim>> = {
  "Last 30 Days": { of: "Dates", choice: "Last 30 days" },
  "Only Antwerp": { of: "Store", choice: "Antwerp" },
};

const isDated = ({ title }: { readonly title: string }) => BUTTONS[title]?.of === "Dates";

/** For what a step can't do without. */
export function found<T>(value: T | undefined | null, what: string): T {
  if (value === undefined || value === null) throw new Error(`There is no ${what}.`);
  return value;
}

export function currentOf({ app }: Pick<Visit, "app">): Dashboard {
  return found(app.dashboards.current, "open dashboard");
}

function widgetOf({ widgets }: Dashboard, { of }: Aim): Widget {
  const widget = widgets.find(({ title }) => title === of);
  return found(widget, of);
}

const listLoaded = ({ widgets }: Dashboard) =>
  widgets.filter(({ isLoaded, chart, grid, swapGrid }) => isLoaded && (chart ?? grid ?? swapGrid));

const isAgain =
  (kind: string) =>
  (earlier: Deed, { of }: Aim) =>
    earlier.kind === kind && earlier.of === of;

/** A choice in the panel, in place of what was chosen there or by a button. */
const inFilters = (
  isMeant: (filter: Filter) => boolean,
  list: (filter: Filter) => readonly string[],
): Pick<Kind, "act" | "offer"> => ({
  offer: ({ filters }) =>
    filters.filter(isMeant).flatMap((filter) => {
      // To choose what holds already changes nothing.
      const choices = list(filter).filter((choice) => choice !== nameChosen(filter));
      return choices.map((choice) => ({ of: filter.name || filter.title, choice }));
    }),
  async act(visit, { of, choice }) {
    const { interaction } = currentOf(visit);
    interaction.openFilters();
    const panel = found(interaction.cardOf(FilterPanel), "panel");
    const filter = panel.choices.find(({ plainTitle }) => plainTitle === of);
    panel.open(found(filter, of));
    await settle();
    const { picker } = found(filter, of);
    const names = picker.isSingle ? [choice] : choice.replace(NOT, "").split(", ").filter(Boolean);
    if (!picker.isSingle) picker.selection.clear();
    if (picker.isExcluded !== undefined) picker.exclude(choice.startsWith(NOT));
    for (const name of names) {
      const member = picker.list.members.find((each) => each.name === name);
      picker.tap(found(member, `${name} in ${of}`));
    }
    await panel.panel.apply();
  },
});

/** In the words of a choice. */
function nameChosen({ chosen, isExcluded, isOfMembers }: Filter): string {
  const names = chosen.map(({ name }) => name).toSorted();
  return (isOfMembers && isExcluded ? NOT : "") + names.join(", ");
}

const listOptions = ({ options = [] }: Filter) =>
  options.map((option) => (typeof option === "string" ? option : (option.name ?? "")));

/** The cards of members that a widget shows, one after the other. */
function* openCards(dashboard: Dashboard, widget: Widget, most?: number): Generator<MemberCard> {
  const taps = widget.properties?.mode === "grid" ? listRows : listPoints;
  for (const tap of taps(dashboard, widget).slice(0, most)) {
    tap();
    const card = dashboard.interaction.cardOf(MemberCard);
    if (!card) continue;
    yield card;
    card.panel.leave();
  }
}

function listRows(dashboard: Dashboard, widget: Widget): readonly (() => void)[] {
  const grid = dashboard.contentOf(widget, GridContent);
  const members = grid.rows.main.filter(({ hostcode }) => hostcode);
  return members.map((row) => () => grid.onTap(row, AT));
}

function listPoints(dashboard: Dashboard, widget: Widget): readonly (() => void)[] {
  const chart = dashboard.contentOf(widget, ChartContent);
  const points = chart.options.series?.[0]?.data ?? [];
  return points.map((_, index) => () => chart.tap({ kind: "point", series: 0, index, ...AT }, AT));
}

/** What the card of a member offers. */
const onCard = (id: "drilldown" | "drillup" | "focus"): Pick<Kind, "act" | "offer"> => ({
  offer: (dashboard) =>
    listLoaded(dashboard)
      // There, a step leads into two members, and the way up only out of one.
      .filter(({ kind }) => kind !== "crosstab")
      .flatMap((widget) =>
        [...openCards(dashboard, widget, MOST_MEMBERS)]
          .filter(({ actions }) => actions.some((action) => action.id === id))
          .map(({ member }) => ({ of: widget.title, choice: member.hostCode ?? "" })),
      ),
  act(visit, aim) {
    const dashboard = currentOf(visit);
    for (const card of openCards(dashboard, widgetOf(dashboard, aim))) {
      if (id !== "drillup" && card.member.hostCode !== aim.choice) continue;
      const action = card.actions.find((each) => each.id === id);
      return card.perform(found(action, id));
    }
    throw new Error(`${aim.of} does not show ${aim.choice}.`);
  },
});

const MOVES = ["drillDown", "drillUp", "group", "explore", "path"];
/** Whoever moves on has nothing in focus any more. */
const endFocus = isAgain("focus");

const listMeasures = ({ groups }: MeasuresDialog) => groups.flatMap(({ rows }) => rows);
/** It is shown for each of several dates, or for none. */
const nameMeasure = ({ exceptionType, measureId }: MeasureEntry) =>
  String(exceptionType || measureId);

/** What the menus in the path of a widget offer. */
const listCommands = (dashboard: Dashboard, widget: Widget) =>
  describeBreadcrumb(widget, dashboard).flatMap(({ commands, text }) =>
    commands.flatMap(({ id, update }) => (update ? [{ choice: `${text}: ${id}`, update }] : [])),
  );

function openHeader(dashboard: Dashboard, widget: Widget, dataIndex: string) {
  dashboard.interaction.card?.panel.leave();
  const grid = dashboard.contentOf(widget, GridContent);
  // Without a menu, a tap would sort.
  if (!findHeader(dataIndex, false, grid.layout, grid.gridData)?.hasMenu) return undefined;
  grid.onHeaderTap(dataIndex, AT);
  return dashboard.interaction.cardOf(HeaderCard);
}

export const deeds: Readonly<Record<string, Kind>> = {
  filter: {
    ...inFilters(
      ({ isOfMembers }) => isOfMembers,
      ({ name, title }) => MEMBERS[name || title] ?? [],
    ),
    replaces: (earlier, { of }) => earlier.of === of || BUTTONS[earlier.of]?.of === of,
  },

  dates: {
    ...inFilters(({ isOfDates }) => isOfDates, listOptions),
    // Without dates for all, each widget shows its own.
    replaces: ({ kind, of }, { choice }) =>
      kind === "dates" ||
      isDated({ title: of }) ||
      (kind === "ownDates" && !choice.startsWith("As in")),
  },

  prices: {
    ...inFilters(({ isOfPrices }) => isOfPrices, listOptions),
    replaces: ({ kind }) => kind === "prices" || kind === "settings",
  },

  press: {
    offer: (dashboard) =>
      dashboard.widgets
        .filter(({ title }) => BUTTONS[title])
        // Who releases one with dates finds those of single widgets again, if the server knows them.
        .filter((widget) => !isDated(widget) || !new ButtonWidget(widget, dashboard).isPressed)
        .map(({ title }) => ({ of: title, choice: "" })),
    act(visit, aim) {
      const dashboard = currentOf(visit);
      return new ButtonWidget(widgetOf(dashboard, aim), dashboard).performButtonAction();
    },
    replaces: (earlier, { of }) =>
      earlier.of === BUTTONS[of]?.of || (isDated({ title: of }) && earlier.kind === "ownDates"),
    undoes: isAgain("press"),
  },

  drillDown: { ...onCard("drilldown"), replaces: endFocus },
  drillUp: {
    ...onCard("drillup"),
    replaces: endFocus,
    undoes: (earlier, aim, later) =>
      isAgain("drillDown")(earlier, aim) && !later.some(({ kind }) => MOVES.includes(kind)),
  },
  focus: {
    ...onCard("focus"),
    replaces: endFocus,
    undoes: (earlier, aim) => endFocus(earlier, aim) && earlier.choice === aim.choice,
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
      const dialog = new GroupsDialog(visit.app, dashboard, widgetOf(dashboard, aim));
      const row = dialog.rows.find(({ displayText }) => displayText === aim.choice);
      return dialog.selectedItemTap(found(row, aim.choice));
    },
    replaces: endFocus,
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
      const update = await found(command, aim.choice).update();
      if (update) await dashboard.update(widget, update);
    },
    undoes(earlier, { choice }) {
      const [names = "", command] = choice.replace("Excluded - ", "").split(": ");
      const { choice: chosen } = BUTTONS[earlier.of] ?? earlier;
      const isSame = chosen.replace(NOT, "") === names.split(", ").toSorted().join(", ");
      return command === "remove" && isSame && ["filter", "press"].includes(earlier.kind);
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
        form.change("date1", aim.choice);
        form.change("date2", aim.choice);
        return form.apply();
      }
      const dialog = new DateDialog(visit.app, dashboard, widget, { index: 0 });
      await settle();
      found(dialog.opened?.menu.thisRange, "dates").preset.open();
      const picker = dialog.panel.page;
      if (!(picker instanceof ListPicker)) throw new Error("There are no dates to choose from.");
      // Such as yesterday, or the year to date.
      picker.choose(found(picker.data.at(aim.choice === "2026-03-01" ? 1 : -2), "dates"));
      await settle();
      return dialog.panel.apply();
    },
    replaces: isAgain("ownDates"),
  },

  /** Applies them as they are, and with them the prices that they show. */
  settings: {
    offer: (dashboard) =>
      dashboard.isExplored
        ? listLoaded(dashboard).map(({ title }) => ({ of: title, choice: "" }))
        : [],
    act(visit, aim) {
      const dashboard = currentOf(visit);
      return new SettingsDialog(visit.app, dashboard, widgetOf(dashboard, aim)).apply();
    },
    replaces: isAgain("settings"),
  },

  /** Hides or shows one. Another one has to stay. */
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
      await dialog.toggle(found(measure, aim.choice));
      await dialog.apply();
    },
    undoes: (earlier, aim) => isAgain("measure")(earlier, aim) && earlier.choice === aim.choice,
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
      // Each tap turns the order round.
      const taps = grid.nextDirection(aim.choice) === "ASC" ? 1 : 2;
      for (let tap = 0; tap < taps; tap++) {
        grid.onHeaderTap(aim.choice, AT);
        dashboard.interaction.cardOf(HeaderCard)?.sort();
        await settle();
      }
    },
  },

  /** What the menu of a column shows beside it, or hides again. Only the server keeps that. */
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
      card?.turn(found(item, aim.choice));
      card?.apply();
    },
    undoes: (earlier, aim) => isAgain("column")(earlier, aim) && earlier.choice === aim.choice,
  },

  explore: {
    offer: (dashboard) =>
      dashboard.isExplored || !dashboard.features.hasFeature("exploreMode")
        ? []
        : listLoaded(dashboard).map(({ title }) => ({ of: title, choice: "" })),
    async act(visit, aim) {
      const dashboard = currentOf(visit);
      await visit.app.dashboards.explore(widgetOf(dashboard, aim));
      await expect.poll(() => visit.app.dashboards.current).not.toBe(dashboard);
    },
  },
};

/** Does it as by taps, and waits for all answers. */
export async function perform(visit: Visit, { kind, ...aim }: Deed): Promise<void> {
  const dashboard = currentOf(visit);
  const widget = dashboard.widgets.find(({ title }) => title === aim.of);
  // Nobody taps what has not come.
  if (widget && !widget.isLoaded) await dashboard.load(widget);
  await found(deeds[kind], kind).act(visit, aim);
  await settle();
}

/** What counts of all that was chosen, in its order, once this is chosen, too. */
export function follow(chosen: readonly Deed[], last: Deed): readonly Deed[] {
  const { replaces, undoes } = deeds[last.kind] ?? {};
  const undone = chosen.findLast((deed, place) => undoes?.(deed, last, chosen.slice(place + 1)));
  const others = chosen.filter((deed) => deed !== undone && !replaces?.(deed, last));
  return undone ? others : [...others, last];
}
