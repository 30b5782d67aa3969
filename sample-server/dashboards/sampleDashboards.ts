import { formatPeriod, splitRange, toTimestamp } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import { FIXED_LAYOUTS } from "./layouts.ts";
import { makeCrossedGridsDashboard } from "./samples/crossedGrids.ts";
import { makeExceptionsDashboard } from "./samples/exceptions.ts";
import { makeExploreModeDashboard } from "./samples/explored.ts";
import { makeGridsInTabsDashboard } from "./samples/gridsInTabs.ts";
import { makeGrowthDashboard } from "./samples/growth.ts";
import { makeLargeGridsDashboard } from "./samples/largeGrids.ts";
import { makeLinkedWidgetsDashboard } from "./samples/linked.ts";
import { makeCollectionsDashboard } from "./samples/ownChoices.ts";
import { makePeakSeasonDashboard } from "./samples/peakSeason.ts";
import {
  makeCustomerDashboard,
  makeReportDashboard,
  makeSalesOverviewDashboard,
} from "./samples/reports.ts";
import { makeReturnsDashboard } from "./samples/returns.ts";
import {
  makeBrokenDashboard,
  makeChartsDashboard,
  makeFaultyWidgetsDashboard,
  makeGridsDashboard,
  makeLayoutDashboard,
} from "./samples/samples.ts";
import { makeSeveralDatesDashboard } from "./samples/severalDates.ts";
import { makeSmallChartsDashboard } from "./samples/smallCharts.ts";
import { makeStaffPlanDashboard } from "./samples/staffPlan.ts";
import { makeStoreDayDashboard } from "./samples/storeDay.ts";
import { makeStoreMapDashboard } from "./samples/storeMap.ts";
import { makeTargetsDashboard } from "./samples/targets.ts";
import { makeUntidyDashboard } from "./samples/untidy.ts";
import type { SavedState } from "./savedState.ts";

export interface SampleDashboard {
  readonly id: string;
  /** The type, folders and name, with "+" for each space: `/Published/Sales+Reports/Sales+Q1+2026`. */
  path: string;
  isFavorite: boolean;
  lastAccessed: Date | undefined;
  readonly makeContent: () => DashboardContent;
  /** The layout and filters with which a user has saved the dashboard. */
  readonly openingFields?: SavedState["openingFields"];
}

interface DashboardPlan {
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
  const morning = toTimestamp(company.days.last) + 8 * HOUR_MS;
  return Object.entries(planDashboards(company)).flatMap(([folder, plans], folderIndex) =>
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

function planDashboards(company: Company): Record<string, readonly DashboardPlan[]> {
  const { region, department, customer } = company.dimensions;
  return {
    "/Published/": [
      {
        name: "Sales Overview",
        makeContent: makeSalesOverviewDashboard,
        isFavorite: true,
        hoursAgo: 1,
      },
      { name: "Returns Desk", makeContent: makeReturnsDashboard, hoursAgo: 30 },
      {
        name: "Store Manager's Day",
        makeContent: makeStoreDayDashboard,
        isFavorite: true,
        hoursAgo: 20,
      },
      { name: "Targets at a Glance", makeContent: makeTargetsDashboard, hoursAgo: 50 },
      { name: "Where We Grow", makeContent: makeGrowthDashboard, hoursAgo: 26 },
      { name: "Plan the Week", makeContent: makeStaffPlanDashboard, hoursAgo: 52 },
      { name: "Peak Season", makeContent: makePeakSeasonDashboard, hoursAgo: 28 },
    ],
    "/Published/Sales+Reports/": planQuarters(company),
    "/Published/Sales+Reports/Regions/": planMembers(region, ({ hostCode }) =>
      makeReportDashboard(["store", "department", "category", "product"], {
        members: { region: [hostCode] },
      }),
    ),
    "/Published/Departments/": planMembers(department, ({ hostCode }) =>
      makeReportDashboard(["category", "product", "region", "store"], {
        members: { department: [hostCode] },
      }),
    ),
    "/Published/Samples/": [
      { name: "Charts", makeContent: makeChartsDashboard, hoursAgo: 75 },
      { name: "Grids", makeContent: makeGridsDashboard, hoursAgo: 76 },
      { name: "Broken Dashboard", makeContent: makeBrokenDashboard },
      { name: "Dashboard with Troubled Widgets", makeContent: makeFaultyWidgetsDashboard },
      { name: "Explore Mode", makeContent: makeExploreModeDashboard },
      { name: "Linked Widgets", makeContent: makeLinkedWidgetsDashboard },
      { name: "Own Choices of Members", makeContent: makeCollectionsDashboard },
      { name: "Untidy Answers", makeContent: makeUntidyDashboard },
      { name: "Several Dates", makeContent: makeSeveralDatesDashboard },
      { name: "Map of the Stores", makeContent: makeStoreMapDashboard },
      { name: "Grids in Tabs", makeContent: makeGridsInTabsDashboard },
      { name: "Grids on Large Screens", makeContent: makeLargeGridsDashboard },
      { name: "Cross Tabs and Dates", makeContent: makeCrossedGridsDashboard },
      { name: "Exceptions", makeContent: makeExceptionsDashboard },
      { name: "Small Charts", makeContent: makeSmallChartsDashboard },
    ],
    "/Published/Samples/Layouts/": FIXED_LAYOUTS.map((layout) => ({
      name: `Layout ${layout}`,
      makeContent: () => makeLayoutDashboard(layout),
    })),
    "/Published/Customer+Cards/": planMembers(customer, ({ hostCode }) =>
      makeCustomerDashboard(hostCode),
    ),
    "/Unpublished/": [
      {
        name: "Margins & Discounts <b>draft",
        makeContent: () => makeReportDashboard(PRODUCTS),
        hoursAgo: 27,
      },
    ],
    "/Unpublished/Season+2027/": [
      {
        name: "Garden Furniture",
        makeContent: () =>
          makeReportDashboard(["product", "store"], { members: { category: ["G-20"] } }),
      },
      {
        name: "Barbecue",
        makeContent: () =>
          makeReportDashboard(["product", "store"], { members: { category: ["G-21"] } }),
      },
    ],
    "/Private/": [
      {
        name: "Antwerp Turnaround",
        makeContent: () =>
          makeReportDashboard(["department", "category", "product"], {
            members: { store: ["S-08"] },
          }),
        isFavorite: true,
        hoursAgo: 5,
      },
    ],
    "/Private/Weekly+Call/": [
      {
        name: "Porto Ramp-Up",
        makeContent: () =>
          makeReportDashboard(["department", "category"], {
            members: { store: ["S-23"] },
            dates: "last13Weeks",
          }),
        hoursAgo: 100,
      },
      {
        name: "Air Fryers by Store",
        makeContent: () => makeReportDashboard(["store"], { members: { product: ["P-007"] } }),
      },
    ],
  };
}

function planMembers(
  { members }: Dimension,
  makeContent: (member: Member) => DashboardContent,
): DashboardPlan[] {
  return members.map((member) => ({ name: member.name, makeContent: () => makeContent(member) }));
}

function planQuarters({ days }: Company): DashboardPlan[] {
  const lastFour = splitRange(days, "quarter").slice(-4).reverse();
  return lastFour.map((dates, index) => ({
    name: `Sales ${formatPeriod(dates, "quarter")}`,
    makeContent: () => makeReportDashboard(STORES, { dates }),
    ...(index === 0 && { isFavorite: true, hoursAgo: 3 }),
  }));
}
