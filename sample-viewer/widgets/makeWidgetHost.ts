import { createSampleHost } from "../../src/client/widgets/createSampleHost.ts";
import type { TappedMember } from "../../src/client/widgets/TappedMember.ts";
import type { WidgetHost } from "../../src/client/widgets/WidgetHost.ts";
import { isSafeLink } from "../../src/shared/core/links.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";

/** Returns what this page offers to charts, texts and buttons, which are components of the phone client. */
export function makeWidgetHost(
  widget: ViewerWidget,
  dashboard: Dashboard,
  viewer: Viewer,
): WidgetHost {
  const { record, id } = widget;
  const change = (action: string, body: object) =>
    dashboard.requestChange(dashboard.getRequestPath("widgets", String(id), action), body, widget);
  const host = createSampleHost(
    viewer.texts,
    {},
    {
      locale: document.documentElement.lang,
      baseUrl: viewer.server.addressOf("..").replace(/\/$/, ""),
      customViewScripts: [new URL("/charts.js", location.href).href],
      // Only buttons call this.
      update: async (_, { downLevel = {} } = {}) => {
        await change("press", downLevel);
        return true;
      },
      openDashboard: () => {
        void viewer.openDashboardByPath(String(record.getPath("properties.dashboardPath")));
      },
      openExternalPage: (address) => {
        if (isSafeLink(address)) open(address, "_blank", "noopener");
      },
    },
  );
  host.events.on("membertap", (_, member) => {
    void change("select-member", toSelection(member));
  });
  return host;
}

function toSelection({ hostCode, name, keyId, dimId }: TappedMember) {
  const step = { hostCode, memberDescription: name, keyDim: { keyId, dimensionId: dimId } };
  return { focusIndex: 0, focusPath: [step], focusHostCode: hostCode, focusName: name };
}
