import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import { readNumber, readText, readTextOrNumber } from "../../../shared/core/readers.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { RemoteImage } from "../../../shared/ui/RemoteImage.tsx";
import { getTextScale } from "../../../shared/ui/textScale.ts";
import { imageAddress } from "../panes/addresses.ts";
import type { WidgetProperties } from "../WidgetProperties.ts";
import type { WidgetContentProps } from "../widgetViews.ts";
import { ButtonWidget } from "./ButtonWidget.ts";
import { useLineClamp } from "./useLineClamp.ts";
import "./button-widget.css";

export const ButtonWidgetView = observer(function ButtonWidgetView(props: WidgetContentProps) {
  const { widget, host } = props;
  const { isDisabled, isPressed, performButtonAction } = host.contentOf(widget, ButtonWidget);
  const { properties = {} } = widget;
  const fitLabel = useLineClamp();
  const label = readTextOrNumber(properties.buttonText) ?? "";
  const iconFile = readText(properties.iconFile);
  const position = (iconFile && readText(properties.iconPosition)) || "left";
  return (
    <div className="button-widget-container content-widget-container">
      <button
        type="button"
        className={classNames(
          "widget-button dashboardButtonWidget",
          isPressed && "x-btn-pressed",
          properties.borderShape === "ellipse" && "widget-button-ellipse",
        )}
        data-item-id="button-widget"
        style={buttonStyleOf(properties)}
        aria-label={label.trim() || widget.title}
        aria-pressed={isPressed}
        disabled={isDisabled}
        onClick={() => void performButtonAction()}
      >
        <span className="btn-container-to-align-in">
          <span className={`btn-container-to-align icon-${position}`}>
            {iconFile && (
              <RemoteImage
                className="widget-button-icon"
                src={imageAddress(host.baseUrl, iconFile)}
                style={iconSizeOf(properties)}
                alt=""
                draggable={false}
                fallback={
                  !label.trim() && (
                    <span ref={fitLabel} className="widget-button-label">
                      {widget.title}
                    </span>
                  )
                }
              />
            )}
            {label.trim() && (
              <span ref={fitLabel} className="widget-button-label">
                {label}
              </span>
            )}
          </span>
        </span>
      </button>
    </div>
  );
});

const RADII: { readonly [shape: string]: string } = { rounded: "1em", ellipse: "50%" };

/** Leaves out what the designer has not set, because the style sheet has default values. */
function buttonStyleOf(properties: WidgetProperties): CSSProperties {
  const { borderShape, fontFamily } = properties;
  const family = readText(fontFamily);
  const style: { readonly [name in keyof CSSProperties]: string | undefined } = {
    fontSize: scaleWithUserText(toPixels(properties.labelSize)),
    color: readText(properties.labelColor),
    fontFamily: family && `${JSON.stringify(family)}, var(--font)`,
    fontWeight: readTextOrNumber(properties.fontWeight),
    fontStyle: readText(properties.fontStyle),
    backgroundColor: readText(properties.backgroundColor),
    borderWidth: toPixels(properties.borderSize),
    borderColor: readText(properties.borderColor),
    borderRadius: readText(borderShape) && (RADII[String(borderShape)] ?? "0"),
  };
  return style as CSSProperties;
}

function iconSizeOf({ iconWidth, iconHeight }: WidgetProperties): CSSProperties {
  const width = readNumber(iconWidth);
  return width === undefined ? {} : { width, height: readNumber(iconHeight) ?? width };
}

function toPixels(size: unknown): string | undefined {
  const pixels = readNumber(size);
  return pixels === undefined ? undefined : `${pixels}px`;
}

/**
 * Enlarges the designer's text size for users with larger text, but only as far as long words still fit into
 * a narrow button.
 */
function scaleWithUserText(size: string | undefined): string | undefined {
  return size && `min(${size} * ${getTextScale()}, max(${size}, 16cqi))`;
}
