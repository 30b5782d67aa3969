import {
  type Reader,
  readBoolean,
  readId,
  readList,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import { type FeatureFlags, readFeatureFlags } from "../Features.ts";
import { readWidgetTypeConfigs, type WidgetTypeConfigs } from "../WidgetTypeConfigs.ts";

/** The server's answer to a sign-in. Everything but the session id may be missing. */
export interface LoginResponse {
  /** The session id. */
  readonly instanceId: string;
  readonly apiVersion?: string | number;
  readonly engineVersion?: string;
  readonly features?: FeatureFlags;
  readonly userInfo?: { readonly username?: string };
  readonly serverConfig?: ServerConfig;
  readonly categories?: readonly DataCategory[];
  /** The data sources of widgets, except maps. */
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
  /** The format depends on the server. The code in `filters/` reads it. */
  readonly userFilterSets?: unknown;
}

interface ServerConfig {
  readonly verboseLogging?: boolean;
  readonly alwaysShowGridTotalsAndAverages?: boolean;
  readonly alerts?: { readonly unreadCountPollingIntervalSeconds?: number };
  readonly locConfig?: LocationConfig;
  /** The layers of the map on which users select locations. `readMapLayers` reads them. */
  readonly locationMapLayers?: unknown;
}

/** Settings for the search for locations. */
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

/** A type of widget that a dashboard can contain. */
export interface AddWidgetConfig {
  readonly widgetType: string;
  readonly displayName?: string;
  readonly category?: string;
  readonly subcategory?: string;
  /** In explore mode, other widgets of the same category can be changed to this type. */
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
  readObject<Cube>({ id: readId, description: readTextOrNumber }, "id", "description"),
);

/** Returns undefined if there is no session id. The sign-in has then failed, even if the status was 200. */
export const readLoginResponse: Reader<LoginResponse> = readObject<LoginResponse>(
  {
    instanceId: (sessionId) => readTextOrNumber(sessionId) || undefined,
    apiVersion: readId,
    engineVersion: readTextOrNumber,
    features: readFeatureFlags,
    userInfo: readObject({ username: readTextOrNumber }),
    serverConfig: readObject<ServerConfig>({
      // Some servers send 1 or 0.
      verboseLogging: (value) => Boolean(value),
      alwaysShowGridTotalsAndAverages: readBoolean,
      alerts: readObject({ unreadCountPollingIntervalSeconds: readNumber }),
      locConfig: readObject<LocationConfig>({
        distanceUnit: readText,
        availableDistances: readList(readNumber),
        geoCubeId: readId,
      }),
      locationMapLayers: (layers) => layers ?? undefined,
    }),
    categories: readList(
      readObject<DataCategory>(
        { id: readNumber, name: readText, hasModifyRights: readBoolean },
        "id",
      ),
    ),
    cubes: readCubes,
    geoCubes: readCubes,
    chartColorPalettes: readList(
      readObject<ColorPalette>(
        { paletteId: readTextOrNumber, colors: readList(readText) },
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
          analysisToolkit: readBoolean,
        },
        "widgetType",
      ),
    ),
    isAdmin: readBoolean,
    isExplorer: readBoolean,
    dataSetId: readTextOrNumber,
    defaultDashboardPath: readText,
    passwordResetMsg: readText,
    requiresPasswordReset: readBoolean,
    currencies: readList(
      readObject<Currency>({ id: readId, description: readTextOrNumber }, "id", "description"),
    ),
    selectedCurrencyId: readId,
    userFilterSets: (filterSets) => filterSets ?? undefined,
  },
  "instanceId",
);
