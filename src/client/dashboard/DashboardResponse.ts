import type { JsonObject } from "../../shared/core/json.ts";
import {
  readBoolean,
  readJsonObject,
  readList,
  readLooseObject,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { StoredLocation } from "../connection/User.ts";
import type { WidgetLayoutState } from "../layouts/Layout.ts";
import { readStoredLayout, type StoredLayout } from "../layouts/slots/layoutTypes.ts";
import type { DashboardPreferences } from "../widgets/WidgetHost.ts";

/** A widget in an answer. Only its id has been checked. */
export interface WidgetAnswer extends JsonObject {
  readonly id: number;
}

/** A dashboard as the server describes it. Only the answer that opens it is complete. */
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
  /** Whether it was one of the user's favourites when it was opened. */
  readonly favorite?: boolean;
  /**
   * Whether the user is a designer of the dashboard, with all rights to change it. An "advanced viewer" has
   * some of them.
   */
  readonly isBuilder?: boolean;
  readonly isAdvancedViewer?: boolean;
  readonly widgets?: readonly WidgetAnswer[];
  readonly filters?: readonly JsonObject[];
  readonly filterList?: readonly JsonObject[];
  readonly equivFilter?: {
    readonly value?: string;
    readonly equivFilter?: { readonly equivs?: readonly PriceBasis[] };
  };
  /** The sets of prices that the user can select in explore mode, such as the prices of 2023. */
  readonly equivs?: unknown;
  readonly dateFilter?: {
    readonly value?: string;
    readonly dateFilter?: { readonly dates?: readonly string[] };
  };
  /** The filter sets that the user has saved, in one of several formats. */
  readonly userFilterSets?: unknown;
  /** Only in offline copies: the locations that were selected when the copy was saved. */
  readonly locationSelections?: readonly StoredLocation[];
  readonly layout?: StoredLayout | null;
  readonly mobileWidgets?: readonly WidgetState[];
  readonly preferences?: DashboardPreferences;
  /** The address of the dashboard's image. It may be relative to the server. */
  readonly imageUrl?: string;
  /** What users have written about the dashboard. Only in offline copies of dashboards. */
  readonly dashboardInfo?: unknown;
}

export type DashboardDescription = Omit<DashboardResponse, "widgets">;

interface PriceBasis {
  readonly name?: string;
  readonly value?: string;
  readonly description?: string;
}

/** Whether the dashboard is explored. Servers without explore mode treat such dashboards like all others. */
export function isExplored({ currentMode }: DashboardDescription, features: Features): boolean {
  return currentMode === "explore" && features.hasFeature("exploreMode");
}

/**
 * Returns the error message if the server has refused the request. In an answer with widgets, the message is
 * only a warning.
 */
export function refusalMessageIn({ errorMessage, widgets }: DashboardResponse): string | undefined {
  return widgets?.length ? undefined : errorMessage || undefined;
}

/** How a widget looks, in the format for the server and the browser's history. */
export interface WidgetState extends WidgetLayoutState {
  readonly id: number;
  readonly isContentExpanded?: boolean;
  /** The same as `isContentExpanded`, as servers write it. */
  readonly isExpanded?: boolean;
  readonly mode?: string;
}

/** Accepts any value, because the code that uses the field checks it. */
const readUnchecked = (value: unknown) => value ?? undefined;

const readWidgetState = readObject<WidgetState>(
  {
    id: readNumber,
    isActive: readBoolean,
    isMaximized: readBoolean,
    activeTab: readNumber,
    isContentExpanded: readBoolean,
    isExpanded: readBoolean,
    mode: readText,
  },
  "id",
);

/** Fields that are not listed here are returned unchecked. */
export const readDashboardResponse = readLooseObject<DashboardResponse>({
  id: readTextOrNumber,
  sid: readTextOrNumber,
  name: readTextOrNumber,
  path: readText,
  type: readText,
  categoryId: readNumber,
  errorMessage: readText,
  infoMessage: readText,
  currentMode: readText,
  isExploreView: readBoolean,
  favorite: readBoolean,
  isBuilder: readBoolean,
  isAdvancedViewer: readBoolean,
  widgets: readList(readLooseObject<WidgetAnswer>({ id: readNumber }, "id")),
  filters: readList(readJsonObject),
  filterList: readList(readJsonObject),
  equivFilter: readObject({
    value: readTextOrNumber,
    equivFilter: readObject({
      equivs: readList(
        readObject<PriceBasis>({
          name: readTextOrNumber,
          value: readTextOrNumber,
          description: readTextOrNumber,
        }),
      ),
    }),
  }),
  equivs: readUnchecked,
  dateFilter: readObject({
    value: readTextOrNumber,
    dateFilter: readObject({ dates: readList(readTextOrNumber) }),
  }),
  userFilterSets: readUnchecked,
  locationSelections: readList(
    readObject<StoredLocation>({ hostCode: readText, name: readText }, "hostCode"),
  ),
  layout: readStoredLayout,
  mobileWidgets: readList(readWidgetState),
  preferences: readLooseObject<DashboardPreferences>({
    dashboardBackgroundColor: readUnchecked,
    dashboardBackgroundImage: readUnchecked,
    breakpointConfigs: readUnchecked,
    layoutMode: readText,
    enableAdvancedViewerLimits: readBoolean,
    hostCodeDisplayOption: readText,
    hostCodeDisplayDimensions: readList(readJsonObject),
  }),
  imageUrl: readText,
  dashboardInfo: readUnchecked,
});

/**
 * Reads a dashboard from an answer. `requestFields` are the fields of the request. If these contained the
 * handle, servers may leave it out of the answer (strict: `leaveOutHandle`).
 */
export function readDashboardAnswer(
  answer: Answer<unknown>,
  requestFields: RequestFields = {},
): Answer<DashboardResponse> {
  if (!answer.ok) return answer;
  const data = readDashboardResponse(answer.data) ?? null;
  const sid = readTextOrNumber(requestFields.sid);
  return { ok: true, data: sid && data?.widgets ? { sid, ...data } : data };
}
