import { observer } from "mobx-react-lite";
import { lazy, Suspense, useState } from "react";
import { inTime } from "../../shared/core/inTime.ts";
import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { FailureBoundary } from "../widgets/frame/FailureBoundary.tsx";
import type { WidgetContentProps } from "../widgets/widgetViews.ts";
import { GeoContent } from "./GeoContent.ts";
import { LegendView } from "./LegendView.tsx";
import "./geo-widget.css";

/** Shows figures on a map, with a legend. */
export const GeoWidget = observer(function GeoWidget({ widget, host }: WidgetContentProps) {
  return (
    <div className="geo-widget" data-item-id="geoWidget">
      <FailureBoundary data={[widget.geoData]} text={host.texts.RELOAD_NEEDED}>
        <LateMap widget={widget} host={host} />
      </FailureBoundary>
    </div>
  );
});

const LateMap = observer(function LateMap({ widget, host }: WidgetContentProps) {
  const content = host.contentOf(widget, GeoContent);
  // If the code of the map could not be loaded, it is requested again when new data arrives.
  const [GeoMap] = useState(() => lazy(() => inTime(import("./GeoMap.tsx"))));
  const { isBlank, isLegendShown, legend } = content;
  return (
    <Suspense
      fallback={
        <div className="geo-widget-loading">
          <LoadingDots />
        </div>
      }
    >
      <GeoMap content={content} label={widget.title || host.texts.MAP} />
      {isBlank && (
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
