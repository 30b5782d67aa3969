import type { JsonObject } from "../../shared/core/json.ts";
import {
  readAmount,
  readFlag,
  readJsonObject,
  readList,
  readObject,
  readText,
  readWithin,
  readWord,
} from "../../shared/core/readers.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { StoredLocation } from "../connection/User.ts";
import type { PlaceState } from "../layouts/Layout.ts";
import { readStoredLayout, type StoredLayout } from "../layouts/slots/layoutTypes.ts";
import type { DashboardPreferences } from "../widgets/WidgetHost.ts";

/** A widget in an answer. All that it says beside its id has readers elsewhere. */
export interface WidgetAnswer extends JsonObject {
  readonly id: number;
}

/** A dashboard as the server describes it: whole after opening it, and in parts ever after. */
export interface DashboardResponse {
  readonly id?: string;
  /** The server's handle of the open dashboard. */
  readonly sid?: string | null;
  readonly name?: string;
  readonly path?: string;
  /** `published`, `unpublished` or `private`. */
  readonly type?: string;
  readonly categoryId?: number;
  readonly errorMessage?: string | null;
  readonly infoMessage?: string | null;
  readonly currentMode?: string;
  readonly isExploreView?: boolean;
  /** It was one of the user's favourites when it was opened. */
  readonly favorite?: boolean;
  /** What the user may change of it. */
  readonly isBuilder?: boolean;
  readonly isAdvancedViewer?: boolean;
  readonly widgets?: readonly WidgetAnswer[];
  readonly filters?: readonly JsonObject[];
  readonly filterList?: readonly JsonObject[];
  readonly equivFilter?: {
    readonly value?: string;
    readonly equivFilter?: { readonly equivs?: readonly PriceBasis[] };
  };
  /** What explore mode can convert the figures of a widget by. */
  readonly equivs?: unknown;
  readonly dateFilter?: {
    readonly value?: string;
    readonly dateFilter?: { readonly dates?: readonly string[] };
  };
  /** The sets that the user has kept, in one of several forms. */
  readonly userFilterSets?: unknown;
  /** The places that a dashboard is about which was kept for offline use. */
  readonly locationSelections?: readonly StoredLocation[];
  readonly layout?: StoredLayout | null;
  readonly mobileWidgets?: readonly WidgetState[];
  readonly preferences?: DashboardPreferences;
  /** The address of its picture, which may begin at the server's own. */
  readonly imageUrl?: string;
  /** What people have written about it. It comes with a dashboard that was stored on the device. */
  readonly dashboardInfo?: unknown;
}

/** A dashboard apart from its widgets. */
export type DashboardDescription = Omit<DashboardResponse, "widgets">;

interface PriceBasis {
  readonly name?: string;
  readonly value?: string;
  readonly description?: string;
}

/** Where the server knows no explore mode, such a dashboard is one like others. */
export function isExplored({ currentMode }: DashboardDescription, features: Features): boolean {
  return currentMode === "explore" && features.hasFeature("exploreMode");
}

/** Why the server has not done what it was asked for. Beside widgets, that is but a remark. */
export function refusalIn({ errorMessage, widgets }: DashboardResponse): string | undefined {
  return widgets?.length ? undefined : errorMessage || undefined;
}

/** How a widget of the dashboard looks, as the client tells the server and its own history. */
export interface WidgetState extends PlaceState {
  readonly id: number;
  readonly isContentExpanded?: boolean;
  /** What the server calls `isContentExpanded`. */
  readonly isExpanded?: boolean;
  readonly mode?: string;
}

/** For what has a reader of its own elsewhere. */
const leave = (given: unknown) => given ?? undefined;

const readState = readObject<WidgetState>(
  {
    id: readAmount,
    isActive: readFlag,
    isMaximized: readFlag,
    activeTab: readAmount,
    isContentExpanded: readFlag,
    isExpanded: readFlag,
    mode: readText,
  },
  "id",
);

/** What belongs to no dashboard stays with it. */
export const readDescribed = readWithin<DashboardResponse>({
  id: readWord,
  sid: readWord,
  name: readWord,
  path: readText,
  type: readText,
  categoryId: readAmount,
  errorMessage: readText,
  infoMessage: readText,
  currentMode: readText,
  isExploreView: readFlag,
  favorite: readFlag,
  isBuilder: readFlag,
  isAdvancedViewer: readFlag,
  widgets: readList(readWithin<WidgetAnswer>({ id: readAmount }, "id")),
  filters: readList(readJsonObject),
  filterList: readList(readJsonObject),
  equivFilter: readObject({
    value: readWord,
    equivFilter: readObject({
      equivs: readList(
        readObject<PriceBasis>({ name: readWord, value: readWord, description: readWord }),
      ),
    }),
  }),
  equivs: leave,
  dateFilter: readObject({
    value: readWord,
    dateFilter: readObject({ dates: readList(readWord) }),
  }),
  userFilterSets: leave,
  locationSelections: readList(
    readObject<StoredLocation>({ hostCode: readText, name: readText }, "hostCode"),
  ),
  layout: readStoredLayout,
  mobileWidgets: readList(readState),
  preferences: readWithin<DashboardPreferences>({
    dashboardBackgroundColor: leave,
    dashboardBackgroundImage: leave,
    breakpointConfigs: leave,
    layoutMode: readText,
    enableAdvancedViewerLimits: readFlag,
    hostCodeDisplayOption: readText,
    hostCodeDisplayDimensions: readList(readJsonObject),
  }),
  imageUrl: readText,
  dashboardInfo: leave,
});

/**
 * Reads a dashboard from whatever a server has answered.
 * The handle may be the one that was asked by, and not be told again (strict: `leaveOutHandle`).
 */
export function readDashboard(
  answer: Answer<unknown>,
  asked: RequestFields = {},
): Answer<DashboardResponse> {
  if (!answer.ok) return answer;
  const data = readDescribed(answer.data) ?? null;
  const sid = readWord(asked.sid);
  return { ok: true, data: sid && data?.widgets ? { sid, ...data } : data };
}
