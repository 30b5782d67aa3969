import type { ComponentProps } from "react";
import { Badge } from "./Badge.tsx";
import type { PressHandler } from "./Button.tsx";
import { classNames } from "./classNames.ts";
import "./icon.css";

/**
 * The icons are part of the script. All of them together take about 2 kB, which is less than a request for a
 * single one.
 */
const iconFiles = import.meta.glob<string>("./icons/*.svg", {
  query: "?raw",
  import: "default",
  eager: true,
});

type IconProps = { src: string; className?: string | undefined; svgClassName?: string | undefined };

/** An icon in the colour of the surrounding text. */
export function Icon(props: IconProps) {
  const { src, className = "orvane-default-icon", svgClassName = "orvane-icon" } = props;
  const svg = iconFiles[`./icons/${src}`]?.replace("<svg", `<svg class="${svgClassName}"`) ?? "";
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the markup is a file of this folder.
  return <span className={className} dangerouslySetInnerHTML={{ __html: svg }} />;
}

type IconButtonProps = Omit<ComponentProps<"button">, "onClick" | "children"> & {
  src: string;
  /** The name of the button for screen readers, and its tooltip. */
  label: string;
  onPress?: PressHandler;
  iconClassName?: string | undefined;
  svgClassName?: string;
  badge?: string | undefined;
  /** Whether the label is also visible below the icon, if the toolbar has room for it. */
  isLabelVisible?: boolean;
};

export function IconButton(props: IconButtonProps) {
  const {
    src,
    label,
    onPress,
    className,
    iconClassName,
    svgClassName,
    badge,
    isLabelVisible,
    ...others
  } = props;
  const name = badge ? `${label}, ${badge}` : label;
  return (
    <button
      type="button"
      // The same text as `aria-label`. Otherwise, screen readers would read both.
      title={name}
      {...others}
      className={classNames("orvane-button-icon", src.replace(".svg", ""), className)}
      aria-label={name}
      onClick={onPress}
    >
      <Icon src={src} className={iconClassName} svgClassName={svgClassName} />
      {isLabelVisible && (
        <span className="orvane-button-name" aria-hidden>
          {label}
        </span>
      )}
      {badge && (
        <span className="orvane-button-badge">
          <Badge text={badge} />
        </span>
      )}
    </button>
  );
}
