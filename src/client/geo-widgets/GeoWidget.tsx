import { observer } from "mobx-react-lite";
import { lazy, Suspense, useState } from "react";
import { withTimeout } from "../../shared/core/withTimeout.ts";
import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { ErrorBoundary } from "../widgets/frame/ErrorBoundary.tsx";
import type { WidgetContentProps } from "../widgets/widgetViews.ts";
import { GeoContent } from "./GeoContent.ts";
import { LegendView } from "./LegendView.tsx";
import "./geo-widget.css";

/** Shows figures on a map, with a legend. */
export const GeoWidget = observer(function GeoWidget({ widget, host }: WidgetContentProps) {
  return (
    <div className="geo-widget" data-item-id="geoWidget">
      <ErrorBoundary data={[widget.geoData]} text={host.texts.RELOAD_NEEDED}>
        <LazyMap widget={widget} host={host} />
      </ErrorBoundary>
    </div>
  );
});

const LazyMap = observer(function LateMap({ widget, host }: WidgetContentProps) {
  const content = host.contentOf(widget, GeoContent);
  // If the code of the map could not be loaded, it is requested again when new data arrives.
  const [GeoMap] = useState(() => lazy(() => withTimeout(import("./GeoMap.tsx"))));
  const { hasLoadFailed, isLegendShown, legend } = content;
  return (
    <Suspense
      fallback={
        <div className="geo-widget-loading">
          <LoadingDots />
        </div>
      }
    >
      <GeoMap content={content} label={widget.title || host.texts.MAP} />
      {hasLoadFailed && (
        <p className="geo-widget-blank" role="status">
          {host.isOffline ? host.texts.MAP_WITHOUT_LINE : host.texts.SERVER_UNABLE_TO_RESPOND}
        </p>
      )}
      {isLegendShown && legend.length > 0 && (
        <LegendView layers={legend} label={host.texts.LEGEND} />
      )}
    </Suspense>
  );
});
