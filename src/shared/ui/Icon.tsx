import type { ComponentProps } from "react";
import { Badge } from "./Badge.tsx";
import type { PressHandler } from "./Button.tsx";
import { classNames } from "./classNames.ts";
import "./icon.css";

/** All icons together weigh some 2 kB in transfer: less than a single request for one of them. */
const files = import.meta.glob<string>("./icons/*.svg", {
  query: "?raw",
  import: "default",
  eager: true,
});

type IconProps = { src: string; className?: string | undefined; svgClassName?: string | undefined };

/** An icon in the colour of the text around it. */
export function Icon(props: IconProps) {
  const { src, className = "orvane-default-icon", svgClassName = "orvane-icon" } = props;
  const drawing = files[`./icons/${src}`]?.replace("<svg", `<svg class="${svgClassName}"`) ?? "";
  // biome-ignore lint/security/noDangerouslySetInnerHtml: a file of our own.
  return <span className={className} dangerouslySetInnerHTML={{ __html: drawing }} />;
}

type IconButtonProps = Omit<ComponentProps<"button">, "onClick" | "children"> & {
  src: string;
  /** Names the button for screen readers. */
  label: string;
  onPress?: PressHandler;
  iconClassName?: string | undefined;
  svgClassName?: string;
  badge?: string | undefined;
  /** Shows the label below the icon in a bar that has the room. */
  isNamed?: boolean;
};

export function IconButton(props: IconButtonProps) {
  const { src, label, onPress, className, iconClassName, svgClassName, badge, isNamed, ...others } =
    props;
  const name = badge ? `${label}, ${badge}` : label;
  return (
    <button
      type="button"
      // Another text than the name would be read after it.
      title={name}
      {...others}
      className={classNames("orvane-button-icon", src.replace(".svg", ""), className)}
      aria-label={name}
      onClick={onPress}
    >
      <Icon src={src} className={iconClassName} svgClassName={svgClassName} />
      {isNamed && (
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
