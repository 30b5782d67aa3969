import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../widgetViews.ts";
import { imageAddress } from "./addresses.ts";
import "./panes.css";

/** A picture that was uploaded to the dashboard server. */
export const ImagePane = observer(function ImagePane({ widget, host }: WidgetContentProps) {
  const { content } = widget.properties ?? {};
  if (!content) return null;
  return (
    <img className="image-pane" src={imageAddress(host.baseUrl, content)} alt={widget.title} />
  );
});
