import { type FilterContext, FilterPanel } from "../../filters/FilterPanel.ts";
import { createMapSelection } from "../../geo-widgets/createMapSelection.ts";
import { GeoContent } from "../../geo-widgets/GeoContent.ts";
import { MapSelectionPrompt } from "../../interaction/map/MapSelectionPrompt.ts";
import { ButtonWidget } from "../../widgets/button/ButtonWidget.ts";
import type { Filter } from "../../widgets/Filter.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Dashboard } from "../Dashboard.ts";
import { waitForAnswers } from "../dashboardFixture.ts";
import {
  type ChoiceKind,
  type ChoiceTarget,
  currentOf,
  ensureFound,
  isSameChoice,
  type OpenedSample,
  widgetOf,
} from "./userChoiceFixture.ts";

export const NOT = "all but ";
/** The members that can be selected in each filter. An empty text removes the selection. */
const MEMBERS: Readonly<Record<string, readonly string[]>> = {
  Region: ["Ireland", "Benelux", "France", "France, Ireland", `${NOT}France`, ""],
  Store: ["Antwerp", "Cork", "Antwerp, Cork", ""],
  Department: ["Garden", "Kitchen", ""],
};
/** The saved collections, each with the path to it in the collection browser. */
const COLLECTIONS: Readonly<Record<string, readonly string[]>> = {
  "Ports [Brindle & Rowe]": ["Store", "Store", "Brindle & Rowe", "Ports"],
  "The South [Brindle & Rowe]": ["Store", "Region", "Brindle & Rowe", "The South"],
  [`${NOT}Not Rebuilt [Head Office]`]: [
    "Store",
    "Store",
    "Head Office",
    "Comparable",
    "Not Rebuilt",
  ],
};

/** The buttons in the sample dashboards, and the choice that each of them makes. */
export const BUTTONS: Readonly<Record<string, ChoiceTarget>> = {
  "Last 30 Days": { of: "Dates", choice: "Last 30 days" },
  "Only Antwerp": { of: "Store", choice: "Antwerp" },
};

/** The region whose stores are within the area below. */
const BENELUX = { of: "Region", choice: "Benelux", hostCode: "R-2" };
const AROUND_BENELUX = createMapSelection([
  { lat: 50.9, lng: 3 },
  { lat: 50.9, lng: 5.5 },
  { lat: 52.6, lng: 5.51 },
  { lat: 52.6, lng: 3 },
]);

/** Returns the widget with the map. Undefined if it doesn't show this region. */
export function findMap({ widgets }: Dashboard): Widget | undefined {
  return widgets.find(
    ({ geoData, message }) => !message && JSON.stringify(geoData)?.includes(`${BENELUX.hostCode}:`),
  );
}

/** Draws a line around the region on the map, and then drills into this area or filters by it. */
export async function markRegion(visit: OpenedSample, action: "drill" | "filter"): Promise<void> {
  const dashboard = currentOf(visit);
  const content = dashboard.contentOf(ensureFound(findMap(dashboard), "map"), GeoContent);
  content.toggleTool("lasso");
  content.selectArea(AROUND_BENELUX, { x: 0, y: 0, mapHeight: 500 });
  await waitForAnswers();
  const prompt = ensureFound(dashboard.interaction.findOpenCard(MapSelectionPrompt), "prompt");
  const row = prompt.rows.find(({ name }) => name === BENELUX.of);
  await prompt.filterOrDrill(action, ensureFound(row, BENELUX.of));
}

function openPanel({ interaction }: Dashboard, context: FilterContext = {}): FilterPanel {
  interaction.openFilterPanel(context);
  return ensureFound(interaction.findOpenCard(FilterPanel), "panel");
}

const setsDates = ({ title }: { readonly title: string }) => BUTTONS[title]?.of === "Dates";

/**
 * Choices in the filter panel. `isIncluded` selects the filters, and `listValues` returns the options of a
 * filter.
 */
const makeFilterChoice = (
  isIncluded: (filter: Filter) => boolean,
  listValues: (filter: Filter) => readonly string[],
): Pick<ChoiceKind, "act" | "offer"> => ({
  offer: ({ filters }) =>
    filters.filter(isIncluded).flatMap((filter) => {
      // Leave out the current selection, because selecting it again changes nothing.
      const choices = listValues(filter).filter((choice) => choice !== describeSelection(filter));
      return choices.map((choice) => ({ of: filter.name || filter.title, choice }));
    }),
  act: (visit, aim) => chooseInPanel(currentOf(visit), aim),
});

/** Makes a choice in the filter panel. With a `context`, the panel shows the filters of a single widget. */
export async function chooseInPanel(
  dashboard: Dashboard,
  { of, choice }: ChoiceTarget,
  context?: FilterContext,
): Promise<void> {
  const panel = openPanel(dashboard, context);
  const filter = panel.editors.find(({ titleWithoutMarkup }) => titleWithoutMarkup === of);
  panel.openFilter(ensureFound(filter, of));
  await waitForAnswers();
  const { picker } = ensureFound(filter, of);
  const names = picker.isSingleChoice
    ? [choice]
    : choice.replace(NOT, "").split(", ").filter(Boolean);
  if (!picker.isSingleChoice) picker.selection.clear();
  if (picker.isExcluded !== undefined) picker.setExcluded(choice.startsWith(NOT));
  for (const name of names) {
    const member = picker.list.members.find((each) => each.name === name);
    picker.openOrToggleMember(ensureFound(member, `${name} in ${of}`));
  }
  await panel.panel.applyAndClose();
}

/** Returns the current selection of a filter, in the format of `UserChoice.choice`. */
function describeSelection({ chosenMembers, isExcluded, isMemberFilter }: Filter): string {
  const names = chosenMembers.map(({ name }) => name).toSorted();
  return (isMemberFilter && isExcluded ? NOT : "") + names.join(", ");
}

const listOptions = ({ options = [] }: Filter) =>
  options.map((option) => (typeof option === "string" ? option : (option.name ?? "")));

const replacesFilter: ChoiceKind["replaces"] = (earlier, { of }) =>
  earlier.of === of || BUTTONS[earlier.of]?.of === of;

/** The choices that affect the whole dashboard. */
export const dashboardChoices: Readonly<Record<string, ChoiceKind>> = {
  filter: {
    ...makeFilterChoice(
      ({ isMemberFilter }) => isMemberFilter,
      ({ name, title }) => MEMBERS[name || title] ?? [],
    ),
    replaces: replacesFilter,
  },

  /** Filters the dashboard by an area that is marked on the map. */
  area: {
    offer: (dashboard) => (findMap(dashboard) ? [BENELUX] : []),
    act: (visit) => markRegion(visit, "filter"),
    replaces: replacesFilter,
  },

  /** Adds a filter for a saved collection of members. */
  collection: {
    offer({ description, features, filters }) {
      const isOffered = description.isAdvancedViewer && features.hasFeature("privateCollections");
      const isPresent = (name: string) =>
        filters.some(({ displayText }) => displayText.endsWith(name.replace(NOT, "")));
      const others = Object.keys(COLLECTIONS).filter((name) => !isPresent(name));
      return isOffered ? others.map((choice) => ({ of: "Collections", choice })) : [];
    },
    async act(visit, { choice }) {
      const { collections, panel, showTab } = openPanel(currentOf(visit));
      showTab("collections");
      await waitForAnswers();
      const { browser } = collections;
      for (const name of ensureFound(COLLECTIONS[choice], choice)) {
        const node = ensureFound(
          browser.navigation.currentNode.children.find(({ text }) => text === name),
          name,
        );
        if (node.isCollection) browser.toggleSelected(node);
        else browser.openNode(node);
      }
      await browser.addSelectedAsFilters();
      await waitForAnswers();
      await panel.applyAndClose();
    },
  },

  dates: {
    ...makeFilterChoice(({ isDateFilter }) => isDateFilter, listOptions),
    // If there are no dates for all widgets, each widget keeps its own.
    replaces: ({ kind, of }, { choice }) =>
      kind === "dates" ||
      setsDates({ title: of }) ||
      (kind === "ownDates" && !choice.startsWith("As in")),
  },

  prices: {
    ...makeFilterChoice(({ isPriceFilter }) => isPriceFilter, listOptions),
    replaces: ({ kind }) => kind === "prices" || kind === "settings",
  },

  press: {
    offer: (dashboard) =>
      dashboard.widgets
        .filter(({ title }) => BUTTONS[title])
        // A button that sets dates is never released here. Afterwards, only some servers would restore the
        // dates of single widgets.
        .filter((widget) => !setsDates(widget) || !new ButtonWidget(widget, dashboard).isPressed)
        .map(({ title }) => ({ of: title, choice: "" })),
    act(visit, aim) {
      const dashboard = currentOf(visit);
      return new ButtonWidget(widgetOf(dashboard, aim), dashboard).performButtonAction();
    },
    replaces: (earlier, { of }) =>
      earlier.of === BUTTONS[of]?.of || (setsDates({ title: of }) && earlier.kind === "ownDates"),
    reverts: isSameChoice("press"),
  },
};
