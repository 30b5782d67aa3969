import { observer } from "mobx-react-lite";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { RemoteImage } from "../../../shared/ui/RemoteImage.tsx";
import type { WidgetContentProps } from "../widgetViews.ts";
import { imageAddress } from "./addresses.ts";
import "./panes.css";

/** Shows an image that the designer has uploaded to the dashboard server. */
export const ImagePane = observer(function ImagePane({ widget, host }: WidgetContentProps) {
  const { content } = widget.properties ?? {};
  if (!content) return null;
  return (
    <RemoteImage
      className="image-pane"
      src={imageAddress(host.baseUrl, content)}
      alt={widget.title}
      fallback={
        <p className="widget-message image-pane-message">
          <Icon src="image.svg" className="image-pane-icon" />
          {widget.title}
        </p>
      }
    />
  );
});
