import { type FilterSet, makeFilterSets } from "./filter-sets/filterSets.ts";
import type { StoredSelections } from "./filter-sets/storedSelections.ts";

export interface User {
  readonly name: string;
  password: string;
  isAdmin: boolean;
  isExplorer: boolean;
  /** The user may save dashboards under new names. */
  isAdvancedViewer: boolean;
  currencyId: string;
  /** Set while the user is asked for a new password after each sign-in. */
  passwordResetMessage?: string | undefined;
  requiresPasswordReset: boolean;
  /** The filters that the user has locked for all dashboards. */
  globalFilter?: StoredSelections;
  filterSets: FilterSet[];
  readonly hasPrivateDashboards?: boolean;
  /** The dashboard that opens after the sign-in. */
  homeDashboardId?: string | undefined;
  /**
   * The ids of the user's favourite dashboards. If this is missing, `isFavorite` of each dashboard counts.
   */
  readonly favorites?: Set<string>;
  /**
   * When the user last opened each dashboard, by its id. If this is missing, `lastAccessed` of each dashboard
   * counts.
   */
  readonly lastAccessed?: Map<string, Date>;
}

/** One of the data sets between which the user chooses at the sign-in. */
export interface DataSet {
  readonly id: string;
  name: string;
  /** Older servers send a number. */
  apiVersion: string | number;
  /** Features and rights that clients get at the sign-in. */
  features: Record<string, unknown>;
  /** Settings that clients get before the sign-in. */
  styleSettings: Record<string, unknown>;
  users: User[];
  currencies: readonly Currency[];
  /** Whether users may change a published dashboard depends on its category. */
  categories: readonly Category[];
  /**
   * The server refuses unknown requests and fields, and sends only what clients can rely on. See `strict/`.
   */
  readonly isStrict?: boolean;
  /** Grids have the format of older servers. See `olderGrid.ts`. */
  readonly hasOlderGrids?: boolean;
  /** Clients write a detailed log, for support. */
  readonly hasDetailedLog?: boolean;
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

/** The index of each data set in the list. Clients identify data sets by it (`serverIndex`). */
export const DATA_SET = {
  standard: 0,
  themed: 1,
  singleSignOn: 2,
  expiredPassword: 3,
  older: 4,
  strict: 5,
} as const;

/** The category of all dashboards. */
export const DEFAULT_CATEGORY_ID = 1;

/** A category whose collections everyone can use, but only the head office can change. */
export const HEAD_OFFICE_CATEGORY_ID = 2;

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

/** With these features, clients use a newer format for expanded rows and group-bys. */
const NEWEST_FEATURES = [
  "downlevelParamSupportsKeyDim",
  "lazyLoading",
  "rowStateTracking",
  "usesMemberList",
];

export function makeDataSets(): DataSet[] {
  return [
    makeDataSet("sample", "Brindle & Rowe", {
      // Servers send these values for settings that were never changed.
      styleSettings: { cssPath: null, loginFederationSupport: 0 },
      users: [
        makeUser(),
        makeUser({
          name: "admin",
          password: "admin",
          isAdmin: true,
          hasPrivateDashboards: false,
          favorites: new Set(),
          lastAccessed: new Map(),
        }),
        makeUser({
          name: "ines",
          password: "ines",
          isAdvancedViewer: false,
          hasPrivateDashboards: false,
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
      features: enableFeatures([...FEATURES, ...NEWEST_FEATURES]),
      styleSettings: { cssPath: "themes/midnight.css" },
    }),
  ];
}

function enableFeatures(features: readonly string[]) {
  return Object.fromEntries(features.map((feature) => [feature, true]));
}

function makeDataSet(id: string, name: string, overrides: Partial<DataSet> = {}): DataSet {
  return {
    id,
    name,
    apiVersion: "8.2.0",
    features: enableFeatures(FEATURES),
    styleSettings: {},
    users: [makeUser()],
    currencies: CURRENCIES,
    categories: [
      { id: DEFAULT_CATEGORY_ID, name: "Brindle & Rowe", hasModifyRights: true },
      { id: HEAD_OFFICE_CATEGORY_ID, name: "Head Office", hasModifyRights: false },
    ],
    ...overrides,
  };
}

function makeUser(overrides: Partial<User> = {}): User {
  return {
    name: "demo",
    password: "demo",
    isAdmin: false,
    isExplorer: true,
    isAdvancedViewer: true,
    hasPrivateDashboards: true,
    currencyId: "eur",
    requiresPasswordReset: false,
    filterSets: makeFilterSets({
      benelux: { "1 1": [{ value: "R-2", name: "Benelux" }] },
    }),
    ...overrides,
  };
}
