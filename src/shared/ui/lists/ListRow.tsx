import type { ComponentProps, ReactNode } from "react";
import type { PressHandler } from "../Button.tsx";
import { classNames } from "../classNames.ts";
import { Icon } from "../Icon.tsx";
import "./list-row.css";

type Props = Omit<ComponentProps<"button">, "onClick" | "children"> & {
  text: string;
  /** A second, less prominent line. */
  detail?: string | undefined;
  icon?: string | undefined;
  /** Shown at the end of the row, for example a badge. */
  end?: ReactNode;
  onPress?: PressHandler;
};

/** A row of a menu or list that opens something. */
export function ListRow(props: Props) {
  const { text, detail, icon, end, className, onPress, ...others } = props;
  return (
    <button
      type="button"
      {...others}
      className={classNames("list-row", className)}
      onClick={onPress}
    >
      {icon && <Icon src={icon} />}
      <span className="list-row-texts">
        <span className="list-row-text">{text}</span>
        {detail && <span className="list-row-detail">{detail}</span>}
      </span>
      {end}
    </button>
  );
}
