import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../widgetViews.ts";
import { withServerAddresses } from "./addresses.ts";
import { SandboxedPage } from "./SandboxedPage.tsx";

/** A text or page that somebody wrote for the dashboard. */
export const ContentPane = observer(function ContentPane({ widget, host }: WidgetContentProps) {
  return (
    <SandboxedPage
      title={widget.title || host.texts.WIDGET}
      markup={withServerAddresses(widget.properties?.content ?? "", host.baseUrl)}
      isPanned={host.isPanned}
      isHeld={host.isHeld}
      {...(widget.kind === "content" && { className: "text-pane" })}
    />
  );
});
