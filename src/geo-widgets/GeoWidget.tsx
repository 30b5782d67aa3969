import { observer } from "mobx-react-lite";
import { lazy, Suspense } from "react";
import { LoadingDots } from "../ui/LoadingDots.tsx";
import type { WidgetContentProps } from "../widgets/widgetViews.ts";
import { GeoContent } from "./GeoContent.ts";
import { LegendView } from "./LegendView.tsx";
import "./geo-widget.css";

const GeoMap = lazy(() => import("./GeoMap.tsx"));

/** Figures on a map, and over it what their colours and sizes mean. */
export const GeoWidget = observer(function GeoWidget({ widget, host }: WidgetContentProps) {
  const content = host.contentOf(widget, GeoContent);
  const { isLegendShown, legend } = content;
  return (
    <div className="geo-widget" data-item-id="geoWidget">
      <Suspense fallback={<LoadingDots />}>
        <GeoMap content={content} label={widget.title || host.texts.MAP} />
      </Suspense>
      {isLegendShown && legend.length > 0 && (
        <LegendView layers={legend} label={host.texts.LEGEND} />
      )}
    </div>
  );
});
