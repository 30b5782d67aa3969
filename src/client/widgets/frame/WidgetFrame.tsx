import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { LoadingDots } from "../../../shared/ui/LoadingDots.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { viewOf } from "../viewOf.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetViews } from "../widgetViews.ts";
import { DashboardLinks } from "./DashboardLinks.tsx";
import { dashboardLinksOf } from "./dashboardLinksOf.ts";
import { ErrorBoundary } from "./ErrorBoundary.tsx";
import type { FrameHost } from "./FrameHost.ts";
import { Overview } from "./Overview.tsx";
import { WidgetContent } from "./WidgetContent.tsx";
import "./widget-frame.css";

type Props = {
  widget: Widget;
  host: FrameHost;
  views: WidgetViews;
  /**
   * Whether the user can see the widget. Its content is drawn when the user sees it for the first time, and
   * then stays.
   */
  isVisible: boolean;
};

/** A widget with its drill path and its links. If one widget can't be drawn, the others are not affected. */
export const WidgetFrame = observer(function WidgetFrame(props: Props) {
  const { widget, host } = props;
  return (
    <ErrorBoundary data={[widget.properties]} text={host.texts.UNEXPECTED_UNKNOWN_ERROR}>
      <Frame {...props} />
    </ErrorBoundary>
  );
});

const Frame = observer(function Frame(props: Props) {
  const { widget, host, views, isVisible } = props;
  const [wasVisible, setWasVisible] = useState(isVisible);
  if (isVisible && !wasVisible) setWasVisible(true);
  const links = host.canOpenLinks ? dashboardLinksOf(widget) : [];
  const Path = views.viewerPath;
  const isPinned = widget.properties?.widgetContent?.isPinned === true;
  return (
    <div className="widget" data-widget-id={widget.id}>
      {wasVisible && Path && <Path widget={widget} host={host} />}
      <div className={classNames("widget-parts", links.length > 0 && isPinned && "links-pinned")}>
        <div className="widget-content">
          {wasVisible ? (
            <WidgetContent widget={widget} host={host} views={views}>
              <LoadNote widget={widget} host={host} />
            </WidgetContent>
          ) : (
            <Overview widget={widget} />
          )}
        </div>
        {links.length > 0 && <DashboardLinks widget={widget} links={links} host={host} />}
      </div>
    </div>
  );
});

export const LoadNote = observer(function LoadNote(props: Pick<Props, "widget" | "host">) {
  const { widget, host } = props;
  const state = host.loadStateOf(widget);
  // This is an offline copy, and the server had no figures for the widget when the copy was saved.
  if (host.isOffline && viewOf(widget) === "overview") return <p>{host.texts.NO_DATA_AVAILABLE}</p>;
  if (state === undefined) return null;
  return (
    <>
      {viewOf(widget) !== "overview" && (
        <span className="unseen">{host.texts.FIGURES_OUT_OF_DATE}</span>
      )}
      {state === "loading" ? (
        <LoadingDots />
      ) : (
        <>
          <p role="alert">
            <Markup text={state.failure} />
          </p>
          <Button onPress={() => void host.reloadFailedWidget(widget)}>
            {host.texts.IDS_BTN_REFRESH_R}
          </Button>
        </>
      )}
    </>
  );
});
