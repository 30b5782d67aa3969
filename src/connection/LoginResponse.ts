import type { FeatureFlags } from "./Features.ts";

/** What the server tells at sign-in. Old servers leave most of it out. */
export interface LoginResponse {
  /** The key of the session. */
  readonly instanceId: string;
  readonly apiVersion?: string;
  readonly engineVersion?: string;
  readonly features?: FeatureFlags;
  readonly userInfo?: { readonly username?: string };
  readonly serverConfig?: {
    readonly verboseLogging?: boolean;
    readonly alwaysShowGridTotalsAndAverages?: boolean;
    readonly alerts?: { readonly unreadCountPollingIntervalSeconds?: number };
  };
  readonly categories?: readonly DataCategory[];
  readonly chartColorPalettes?: readonly ColorPalette[];
  readonly isAdmin?: boolean;
  readonly isExplorer?: boolean;
  readonly dataSetId?: string;
  readonly defaultDashboardPath?: string;
  readonly passwordResetMsg?: string | null;
  readonly requiresPasswordReset?: boolean;
  readonly currencies?: readonly Currency[];
  readonly selectedCurrencyId?: string | number;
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

/** An answer without a session key is none, whatever its status said. */
export function isLoginResponse(data: unknown): data is LoginResponse {
  const given = data as Partial<LoginResponse> | null;
  return typeof given?.instanceId === "string" && given.instanceId !== "";
}
