import { type FilterSet, makeFilterSets } from "./filter-sets/filterSets.ts";
import type { StoredSelections } from "./filter-sets/storedSelections.ts";

export interface User {
  readonly name: string;
  password: string;
  isAdmin: boolean;
  isExplorer: boolean;
  /** May save dashboards under names of his or her own. */
  isAdvancedViewer: boolean;
  currencyId: string;
  /** Set while the user is asked for a new password after each sign-in. */
  passwordResetMessage?: string | undefined;
  requiresPasswordReset: boolean;
  /** What the user has locked for all dashboards, in the form of the answer about it. */
  globalFilter?: StoredSelections;
  filterSets: FilterSet[];
  /** All private dashboards are the sample user's. */
  readonly hasPrivate?: boolean;
  /** The dashboard that opens after the sign-in. */
  homeId?: string | undefined;
  /** Ids of dashboards. Absent for those who go by the marks in the catalogue. */
  readonly favorites?: Set<string>;
  /** The same for when dashboards were last opened, by their ids. */
  readonly lastAccessed?: Map<string, Date>;
}

/** One of the data sets among which the sign-in page lets the user choose. */
export interface DataSet {
  readonly id: string;
  name: string;
  /** The older data set sends a number. */
  apiVersion: string | number;
  /** Feature flags and rights of the login answer. */
  features: Record<string, unknown>;
  /** What the client learns of the data set before anybody has signed in. */
  styleSettings: Record<string, unknown>;
  users: User[];
  currencies: readonly Currency[];
  /** Rights to change published dashboards are given by category. */
  categories: readonly Category[];
  /** Refuses what it doesn't know, and answers as barely as clients can be expected to bear. */
  readonly isStrict?: boolean;
  /** Grids come under another name, and their columns are sorted by names of their own. */
  readonly hasOlderGrids?: boolean;
  /** Support wants a long log, with all that the client tells of its work. */
  readonly wantsDetails?: boolean;
}

interface Category {
  readonly id: number;
  readonly name: string;
  readonly hasModifyRights: boolean;
}

interface Currency {
  readonly id: string;
  readonly description: string;
}

/** Positions of the data sets in the list, which is how the client names them (`serverIndex`). */
export const DATA_SET = {
  standard: 0,
  themed: 1,
  singleSignOn: 2,
  expiredPassword: 3,
  older: 4,
  strict: 5,
} as const;

/** The one category to which all dashboards belong. */
export const CATEGORY_ID = 1;

/** What is kept here is for everybody to use, but only head office changes it. */
export const HEAD_OFFICE_ID = 2;

const CURRENCIES = [
  { id: "eur", description: "Euro" },
  { id: "gbp", description: "Pound sterling" },
  { id: "usd", description: "US dollar" },
];

const FEATURES = [
  "allowScattergramRubberband",
  "deleteDashboards",
  "drillIntoSelected",
  "excludeFilters",
  "exceptionSpawning",
  "exploreMode",
  "filterBreadcrumbMemberNameFix",
  "filterMemberSearch",
  "globalFilterSets",
  "globalFilters",
  "gridExpansion",
  "hasLazyLoadingLinkedDatePatch",
  "lazyLoadWidgets",
  "locationServerSearch",
  "locationService",
  "mobileAppDefaultDashboard",
  "mobileShowAllCollectionsToggle",
  "mobileSupportsSettingMeasures",
  "modifyGroupBys",
  "multiBy",
  "newBreadcrumb",
  "newDateSetup",
  "notify",
  "numericGaugeUpdate",
  "pathContainsType",
  "privateCollections",
  "rangeSelectionAllowed",
  "rowTotalsSeparate",
  "supports-non-aspx-extension",
  "supports-webapi-calculate-collection-identifier",
  "supportsBatchDashboardPropertiesUpdate",
  "supportsPrivateDashboards",
  "updateFilterSets",
  "widgetLinking",
  "widgetMemberSearch",
];

/** With these, clients tell in a newer form which rows stand open and what a widget is grouped by. */
const NEWEST_FEATURES = [
  "downlevelParamSupportsKeyDim",
  "lazyLoading",
  "rowStateTracking",
  "usesMemberList",
];

export function makeDataSets(): DataSet[] {
  return [
    makeDataSet("sample", "Brindle & Rowe", {
      // As servers write what nobody has set.
      styleSettings: { cssPath: null, loginFederationSupport: 0 },
      users: [
        makeUser(),
        makeUser({
          name: "admin",
          password: "admin",
          isAdmin: true,
          hasPrivate: false,
          favorites: new Set(),
          lastAccessed: new Map(),
        }),
        makeUser({
          name: "ines",
          password: "ines",
          isAdvancedViewer: false,
          hasPrivate: false,
          favorites: new Set(),
          lastAccessed: new Map(),
        }),
      ],
    }),
    makeDataSet("themed", "Brindle & Rowe, own colours", {
      styleSettings: { cssPath: "themes/orchard.css" },
    }),
    makeDataSet("federated", "Brindle & Rowe, single sign-on", {
      styleSettings: { loginFederationSupport: "federatedonly" },
    }),
    makeDataSet("expired", "Brindle & Rowe, expired password", {
      users: [
        makeUser({
          passwordResetMessage: "Your password has <b>expired</b>. Please choose a new one.",
          requiresPasswordReset: true,
        }),
      ],
    }),
    makeDataSet("older", "Brindle & Rowe, older server", {
      apiVersion: 6.19,
      hasOlderGrids: true,
      features: {
        excludeFilters: true,
        filterMemberSearch: true,
        globalFilterSets: true,
        widgetMemberSearch: true,
      },
      currencies: [],
    }),
    makeDataSet("strict", "Brindle & Rowe, strict server", {
      isStrict: true,
      features: allow([...FEATURES, ...NEWEST_FEATURES]),
      styleSettings: { cssPath: "themes/midnight.css" },
    }),
  ];
}

function allow(features: readonly string[]) {
  return Object.fromEntries(features.map((feature) => [feature, true]));
}

function makeDataSet(id: string, name: string, different: Partial<DataSet> = {}): DataSet {
  return {
    id,
    name,
    apiVersion: "8.2.0",
    features: allow(FEATURES),
    styleSettings: {},
    users: [makeUser()],
    currencies: CURRENCIES,
    categories: [
      { id: CATEGORY_ID, name: "Brindle & Rowe", hasModifyRights: true },
      { id: HEAD_OFFICE_ID, name: "Head Office", hasModifyRights: false },
    ],
    ...different,
  };
}

function makeUser(different: Partial<User> = {}): User {
  return {
    name: "demo",
    password: "demo",
    isAdmin: false,
    isExplorer: true,
    isAdvancedViewer: true,
    hasPrivate: true,
    currencyId: "eur",
    requiresPasswordReset: false,
    filterSets: makeFilterSets({
      benelux: { "1 1": [{ value: "R-2", name: "Benelux" }] },
    }),
    ...different,
  };
}
