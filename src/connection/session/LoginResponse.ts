import { isObject } from "../../core/json.ts";
import {
  type Reader,
  readFlag,
  readList,
  readNumber,
  readObject,
  readText,
  readWord,
} from "../../core/readers.ts";
import type { FeatureFlags } from "../Features.ts";
import { readWidgetTypeConfigs, type WidgetTypeConfigs } from "../WidgetTypeConfigs.ts";

/** What the server tells at sign-in. Old servers leave most of it out. */
export interface LoginResponse {
  /** The key of the session. */
  readonly instanceId: string;
  readonly apiVersion?: string;
  readonly engineVersion?: string;
  readonly features?: FeatureFlags;
  readonly userInfo?: { readonly username?: string };
  readonly serverConfig?: ServerConfig;
  readonly categories?: readonly DataCategory[];
  readonly chartColorPalettes?: readonly ColorPalette[];
  readonly widgetTypeConfigs?: WidgetTypeConfigs;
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
}

interface DataCategory {
  readonly id: number;
  readonly name?: string;
  readonly hasModifyRights?: boolean;
}

export interface ColorPalette {
  readonly paletteId: string;
  readonly name: string;
  readonly colors: readonly string[];
}

export interface Currency {
  readonly id: string | number;
  readonly description: string;
}

const readFlags: Reader<FeatureFlags> = (given) => (isObject(given) ? given : undefined);
const readId: Reader<string | number> = (given) => readText(given) ?? readNumber(given);

/** Undefined for an answer without the key of a session: it is none, whatever its status said. */
export const readLoginResponse: Reader<LoginResponse> = readObject<LoginResponse>(
  {
    instanceId: (given) => readWord(given) || undefined,
    // A number can't tell 8.2 from 8.20, so it is not to be compared.
    apiVersion: readText,
    engineVersion: readWord,
    features: readFlags,
    userInfo: readObject({ username: readWord }),
    serverConfig: readObject<ServerConfig>({
      verboseLogging: readFlag,
      alwaysShowGridTotalsAndAverages: readFlag,
      alerts: readObject({ unreadCountPollingIntervalSeconds: readNumber }),
    }),
    categories: readList(
      readObject<DataCategory>({ id: readNumber, name: readText, hasModifyRights: readFlag }, "id"),
    ),
    chartColorPalettes: readList(
      readObject<ColorPalette>(
        { paletteId: readText, name: readText, colors: readList(readText) },
        "paletteId",
        "name",
        "colors",
      ),
    ),
    widgetTypeConfigs: readWidgetTypeConfigs,
    isAdmin: readFlag,
    isExplorer: readFlag,
    dataSetId: readWord,
    defaultDashboardPath: readText,
    passwordResetMsg: readText,
    requiresPasswordReset: readFlag,
    currencies: readList(
      readObject<Currency>({ id: readId, description: readText }, "id", "description"),
    ),
    selectedCurrencyId: readId,
    userFilterSets: (given) => given ?? undefined,
  },
  "instanceId",
);
