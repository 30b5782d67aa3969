import { formatPeriod, splitRange, toTime } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import type { DashboardContent } from "./definition.ts";
import type { Kept } from "./keepState.ts";
import { FIXED_LAYOUTS } from "./layouts.ts";
import { makeCrossedGrids } from "./samples/crossedGrids.ts";
import { makeExceptions } from "./samples/exceptions.ts";
import { makeExplored } from "./samples/explored.ts";
import { makeGridsInTabs } from "./samples/gridsInTabs.ts";
import { makeGrowth } from "./samples/growth.ts";
import { makeLargeGrids } from "./samples/largeGrids.ts";
import { makeLinked } from "./samples/linked.ts";
import { makeOwnChoices } from "./samples/ownChoices.ts";
import { makePeakSeason } from "./samples/peakSeason.ts";
import { makeCustomerCard, makeReport, makeSalesOverview } from "./samples/reports.ts";
import { makeReturns } from "./samples/returns.ts";
import {
  makeBroken,
  makeCharts,
  makeGrids,
  makeLayoutSample,
  makeTroubled,
} from "./samples/samples.ts";
import { makeSeveralDates } from "./samples/severalDates.ts";
import { makeSmallCharts } from "./samples/smallCharts.ts";
import { makeStaffPlan } from "./samples/staffPlan.ts";
import { makeStoreDay } from "./samples/storeDay.ts";
import { makeStoreMap } from "./samples/storeMap.ts";
import { makeTargets } from "./samples/targets.ts";
import { makeUntidy } from "./samples/untidy.ts";

export interface SampleDashboard {
  readonly id: string;
  /** The type, folders and name, with "+" for each space: `/Published/Sales+Reports/Sales+Q1+2026`. */
  path: string;
  isFavorite: boolean;
  lastAccessed: Date | undefined;
  readonly makeContent: () => DashboardContent;
  /** The layout and filters with which a user has saved the dashboard. */
  readonly look?: Kept["look"];
}

interface Plan {
  readonly name: string;
  readonly makeContent: () => DashboardContent;
  readonly isFavorite?: boolean;
  /** How long ago the user last opened the dashboard. */
  readonly hoursAgo?: number;
}

/**
 * Creates all sample dashboards: about sixty, and one for each customer. Their content is only created when
 * they are opened. Each server needs its own ones, because users change them.
 */
export function makeDashboards(company: Company): SampleDashboard[] {
  const morning = toTime(company.days.last) + 8 * HOUR_MS;
  return Object.entries(planFolders(company)).flatMap(([folder, plans], folderIndex) =>
    plans.map(({ name, makeContent, isFavorite = false, hoursAgo }, index) => ({
      id: makeId(folderIndex, index),
      path: folder + name.replaceAll(" ", "+"),
      isFavorite,
      lastAccessed: hoursAgo === undefined ? undefined : new Date(morning - hoursAgo * HOUR_MS),
      makeContent,
    })),
  );
}

const HOUR_MS = 3_600_000;

/** Ids are always the same, so that links and offline copies survive a restart of the server. */
function makeId(folder: number, index: number): string {
  const start = (0x5a3e0000 + folder).toString(16);
  return `${start}-0000-4000-a000-${index.toString(16).padStart(12, "0")}`;
}

const STORES = ["region", "store", "department", "category", "product"] as const;
const PRODUCTS = ["department", "category", "product", "region", "store"] as const;

function planFolders(company: Company): Record<string, readonly Plan[]> {
  const { region, department, customer } = company.dimensions;
  return {
    "/Published/": [
      { name: "Sales Overview", makeContent: makeSalesOverview, isFavorite: true, hoursAgo: 1 },
      { name: "Returns Desk", makeContent: makeReturns, hoursAgo: 30 },
      { name: "Store Manager's Day", makeContent: makeStoreDay, isFavorite: true, hoursAgo: 20 },
      { name: "Targets at a Glance", makeContent: makeTargets, hoursAgo: 50 },
      { name: "Where We Grow", makeContent: makeGrowth, hoursAgo: 26 },
      { name: "Plan the Week", makeContent: makeStaffPlan, hoursAgo: 52 },
      { name: "Peak Season", makeContent: makePeakSeason, hoursAgo: 28 },
    ],
    "/Published/Sales+Reports/": planQuarters(company),
    "/Published/Sales+Reports/Regions/": planMembers(region, ({ hostCode }) =>
      makeReport(["store", "department", "category", "product"], {
        members: { region: [hostCode] },
      }),
    ),
    "/Published/Departments/": planMembers(department, ({ hostCode }) =>
      makeReport(["category", "product", "region", "store"], {
        members: { department: [hostCode] },
      }),
    ),
    "/Published/Samples/": [
      { name: "Charts", makeContent: makeCharts, hoursAgo: 75 },
      { name: "Grids", makeContent: makeGrids, hoursAgo: 76 },
      { name: "Broken Dashboard", makeContent: makeBroken },
      { name: "Dashboard with Troubled Widgets", makeContent: makeTroubled },
      { name: "Explore Mode", makeContent: makeExplored },
      { name: "Linked Widgets", makeContent: makeLinked },
      { name: "Own Choices of Members", makeContent: makeOwnChoices },
      { name: "Untidy Answers", makeContent: makeUntidy },
      { name: "Several Dates", makeContent: makeSeveralDates },
      { name: "Map of the Stores", makeContent: makeStoreMap },
      { name: "Grids in Tabs", makeContent: makeGridsInTabs },
      { name: "Grids on Large Screens", makeContent: makeLargeGrids },
      { name: "Cross Tabs and Dates", makeContent: makeCrossedGrids },
      { name: "Exceptions", makeContent: makeExceptions },
      { name: "Small Charts", makeContent: makeSmallCharts },
    ],
    "/Published/Samples/Layouts/": FIXED_LAYOUTS.map((layout) => ({
      name: `Layout ${layout}`,
      makeContent: () => makeLayoutSample(layout),
    })),
    "/Published/Customer+Cards/": planMembers(customer, ({ hostCode }) =>
      makeCustomerCard(hostCode),
    ),
    "/Unpublished/": [
      {
        name: "Margins & Discounts <b>draft",
        makeContent: () => makeReport(PRODUCTS),
        hoursAgo: 27,
      },
    ],
    "/Unpublished/Season+2027/": [
      {
        name: "Garden Furniture",
        makeContent: () => makeReport(["product", "store"], { members: { category: ["G-20"] } }),
      },
      {
        name: "Barbecue",
        makeContent: () => makeReport(["product", "store"], { members: { category: ["G-21"] } }),
      },
    ],
    "/Private/": [
      {
        name: "Antwerp Turnaround",
        makeContent: () =>
          makeReport(["department", "category", "product"], { members: { store: ["S-08"] } }),
        isFavorite: true,
        hoursAgo: 5,
      },
    ],
    "/Private/Weekly+Call/": [
      {
        name: "Porto Ramp-Up",
        makeContent: () =>
          makeReport(["department", "category"], {
            members: { store: ["S-23"] },
            dates: "last13Weeks",
          }),
        hoursAgo: 100,
      },
      {
        name: "Air Fryers by Store",
        makeContent: () => makeReport(["store"], { members: { product: ["P-007"] } }),
      },
    ],
  };
}

function planMembers(
  { members }: Dimension,
  makeContent: (member: Member) => DashboardContent,
): Plan[] {
  return members.map((member) => ({ name: member.name, makeContent: () => makeContent(member) }));
}

function planQuarters({ days }: Company): Plan[] {
  const lastFour = splitRange(days, "quarter").slice(-4).reverse();
  return lastFour.map((dates, index) => ({
    name: `Sales ${formatPeriod(dates, "quarter")}`,
    makeContent: () => makeReport(STORES, { dates }),
    ...(index === 0 && { isFavorite: true, hoursAgo: 3 }),
  }));
}
