import {
  type Reader,
  readAmount,
  readFlag,
  readId,
  readList,
  readObject,
  readText,
  readWord,
} from "../../../shared/core/readers.ts";
import { type FeatureFlags, readFlags } from "../Features.ts";
import { readWidgetTypeConfigs, type WidgetTypeConfigs } from "../WidgetTypeConfigs.ts";

/** What the server tells at sign-in. All but the key may be missing. */
export interface LoginResponse {
  /** The key of the session. */
  readonly instanceId: string;
  readonly apiVersion?: string | number;
  readonly engineVersion?: string;
  readonly features?: FeatureFlags;
  readonly userInfo?: { readonly username?: string };
  readonly serverConfig?: ServerConfig;
  readonly categories?: readonly DataCategory[];
  /** What widgets can read their figures from. Maps have cubes of their own. */
  readonly cubes?: readonly Cube[];
  readonly geoCubes?: readonly Cube[];
  readonly chartColorPalettes?: readonly ColorPalette[];
  readonly widgetTypeConfigs?: WidgetTypeConfigs;
  readonly addWidgetConfigs?: readonly AddWidgetConfig[];
  readonly isAdmin?: boolean;
  readonly isExplorer?: boolean;
  readonly dataSetId?: string;
  readonly defaultDashboardPath?: string;
  readonly passwordResetMsg?: string;
  readonly requiresPasswordReset?: boolean;
  readonly currencies?: readonly Currency[];
  readonly selectedCurrencyId?: string | number;
  /** In one of several forms, which the filters know. */
  readonly userFilterSets?: unknown;
}

interface ServerConfig {
  readonly verboseLogging?: boolean;
  readonly alwaysShowGridTotalsAndAverages?: boolean;
  readonly alerts?: { readonly unreadCountPollingIntervalSeconds?: number };
  readonly locConfig?: LocationConfig;
  /** What lies on the map of places, as maps read it. */
  readonly locationMapLayers?: unknown;
}

/** How places are searched. */
interface LocationConfig {
  readonly distanceUnit?: string;
  readonly availableDistances?: readonly number[];
  readonly geoCubeId?: string | number;
}

interface DataCategory {
  readonly id: number;
  readonly name?: string;
  readonly hasModifyRights?: boolean;
}

/** A type of widget that a dashboard can have. */
export interface AddWidgetConfig {
  readonly widgetType: string;
  readonly displayName?: string;
  readonly category?: string;
  readonly subcategory?: string;
  /** Explore mode can turn other widgets of its category into it. */
  readonly analysisToolkit?: boolean;
}

export interface Cube {
  readonly id: string | number;
  readonly description: string;
}

export interface ColorPalette {
  readonly paletteId: string;
  readonly colors: readonly string[];
}

export interface Currency {
  readonly id: string | number;
  readonly description: string;
}

const readCubes = readList(
  readObject<Cube>({ id: readId, description: readWord }, "id", "description"),
);

/** Undefined for an answer without the key of a session: it is none, whatever its status said. */
export const readLoginResponse: Reader<LoginResponse> = readObject<LoginResponse>(
  {
    instanceId: (given) => readWord(given) || undefined,
    apiVersion: readId,
    engineVersion: readWord,
    features: readFlags,
    userInfo: readObject({ username: readWord }),
    serverConfig: readObject<ServerConfig>({
      // It may be a 1 or a 0.
      verboseLogging: (given) => Boolean(given),
      alwaysShowGridTotalsAndAverages: readFlag,
      alerts: readObject({ unreadCountPollingIntervalSeconds: readAmount }),
      locConfig: readObject<LocationConfig>({
        distanceUnit: readText,
        availableDistances: readList(readAmount),
        geoCubeId: readId,
      }),
      locationMapLayers: (given) => given ?? undefined,
    }),
    categories: readList(
      readObject<DataCategory>({ id: readAmount, name: readText, hasModifyRights: readFlag }, "id"),
    ),
    cubes: readCubes,
    geoCubes: readCubes,
    chartColorPalettes: readList(
      readObject<ColorPalette>(
        { paletteId: readWord, colors: readList(readText) },
        "paletteId",
        "colors",
      ),
    ),
    widgetTypeConfigs: readWidgetTypeConfigs,
    addWidgetConfigs: readList(
      readObject<AddWidgetConfig>(
        {
          widgetType: readText,
          displayName: readText,
          category: readText,
          subcategory: readText,
          analysisToolkit: readFlag,
        },
        "widgetType",
      ),
    ),
    isAdmin: readFlag,
    isExplorer: readFlag,
    dataSetId: readWord,
    defaultDashboardPath: readText,
    passwordResetMsg: readText,
    requiresPasswordReset: readFlag,
    currencies: readList(
      readObject<Currency>({ id: readId, description: readWord }, "id", "description"),
    ),
    selectedCurrencyId: readId,
    userFilterSets: (given) => given ?? undefined,
  },
  "instanceId",
);
