import { createContext, type ReactNode, useMemo, useState } from "react";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { useAppState } from "../host/AppState.tsx";
import type { WidgetId } from "../host/HostApi.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import { useRequiredContext } from "../host/useRequiredContext.ts";
import { changeMembersOfWidget, getWidgetId } from "../host/widgets.ts";
import {
  type HandlerRequest,
  type RequestOptions,
  WidgetRequestQueue,
} from "./WidgetRequestQueue.ts";

interface WidgetContextValue {
  readonly widgetRecord: WidgetRecord;
  readonly widgetId: WidgetId;
  readonly api: WidgetApi;
}

interface WidgetApi {
  /**
   * Sends a request after the widget's earlier ones. If the answer is undefined, the user has seen a message
   * or opened another dashboard.
   */
  sendToDataHandler(
    request: HandlerRequest,
    options?: RequestOptions,
  ): Promise<JsonObject | undefined>;
  drillIntoCheckedMembers(): void;
  drillIntoSelectedMember(): void;
  goUpOneLevel(): void;
}

const WidgetContext = createContext<WidgetContextValue | undefined>(undefined);

export const useWidget = () => useRequiredContext(WidgetContext, "WidgetState");

type Props = { widgetRecord: WidgetRecord; children?: ReactNode };

/** Surrounds the views of one widget, and sends their requests to the server. */
export function WidgetState({ widgetRecord, children }: Props) {
  const { invokeApi } = useAppState();
  const widgetId = getWidgetId(widgetRecord);
  const [queue] = useState(
    () =>
      new WidgetRequestQueue("./DataHandler.ashx", (isBusy) =>
        invokeApi(isBusy ? "setWidgetLoading" : "clearWidgetLoading", widgetId),
      ),
  );
  const widget = useMemo(
    () => ({ widgetRecord, widgetId, api: makeApi(widgetRecord, queue) }),
    [widgetRecord, widgetId, queue],
  );
  return <WidgetContext value={widget}>{children}</WidgetContext>;
}

function makeApi(record: WidgetRecord, queue: WidgetRequestQueue): WidgetApi {
  const widgetFields = () => ({
    widgetId: record.get("id"),
    widgetType: record.get("widgetType"),
  });
  return {
    sendToDataHandler: (...args) => queue.addRequestToQueue(...args),
    drillIntoCheckedMembers() {
      const { updatePathByType: _, ...path } = getPathFields(record);
      changeMembersOfWidget({ ...path, hostCodes: true, ...widgetFields() });
    },
    drillIntoSelectedMember: () =>
      changeMembersOfWidget({
        ...getPathFields(record),
        ...getSelectedMemberFields(record),
        ...widgetFields(),
      }),
    goUpOneLevel: () => changeMembersOfWidget({ uplevel: true, widgetId: record.get("id") }),
  };
}

/** Returns the key and dimension of the members that the widget shows, as fields of a request. */
function getPathFields(record: WidgetRecord) {
  const { keyId, dimId, byType, sbtCollectionId } = toObject(
    record.getPath("context.selectedFirstBy"),
  );
  return {
    updatePathKeyId: keyId,
    updatePathDimId: dimId,
    updatePathByType: byType,
    sbtCollectionId,
  };
}

function getSelectedMemberFields(record: WidgetRecord): JsonObject {
  const path = record.get("selectedPath");
  return {
    hostCode: record.getPath("selectedMember.hostCode"),
    memberDescription: record.getPath("selectedMember.name"),
    focusPath: JSON.stringify(Array.isArray(path) && path.length > 0 ? path : null),
  };
}
