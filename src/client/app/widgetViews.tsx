import { chartViews } from "../chart-widgets/chartViews.tsx";
import { GeoWidget } from "../geo-widgets/GeoWidget.tsx";
import { GridContentView } from "../grid-widgets/GridContentView.tsx";
import { WidgetPath } from "../interaction/path/WidgetPath.tsx";
import { ButtonWidgetView } from "../widgets/button/ButtonWidgetView.tsx";
import { CustomViewPane } from "../widgets/custom-view/CustomViewPane.tsx";
import { ContentPane } from "../widgets/panes/ContentPane.tsx";
import { ImagePane } from "../widgets/panes/ImagePane.tsx";
import type { WidgetViews } from "../widgets/widgetViews.ts";

/** The view of each widget type. Widgets of all other types show only their title and icon. */
export const widgetViews: WidgetViews = {
  ...chartViews,
  geowidget: GeoWidget,
  grid: GridContentView,
  content: ContentPane,
  html: ContentPane,
  image: ImagePane,
  button: ButtonWidgetView,
  customView: CustomViewPane,
  viewerPath: WidgetPath,
};
