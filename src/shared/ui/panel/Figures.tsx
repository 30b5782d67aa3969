import { type ReactNode, useId } from "react";
import { classNames } from "../classNames.ts";
import { DisclosureArrow } from "./DisclosureArrow.tsx";
import "./figures.css";

type FiguresProps = { title?: string | undefined; children: ReactNode };

/** A group of names and their values, which may have a title. */
export function Figures({ title, children }: FiguresProps) {
  const titleId = useId();
  return (
    <>
      {title && (
        <h3 id={titleId} className="figures-title">
          {title}
        </h3>
      )}
      <dl className="figures" aria-labelledby={title ? titleId : undefined}>
        {children}
      </dl>
    </>
  );
}

type FigureProps = {
  label: string;
  value: ReactNode;
  /** Whether this is the most important value, which the others describe. */
  isMain?: boolean;
  /** Opens details about the value. */
  onPress?: (() => void) | undefined;
  /** The same value as an image, below the text. */
  image?: ReactNode;
  className?: string;
};

export function Figure({ label, value, isMain, onPress, image, className }: FigureProps) {
  const labelId = useId();
  const buttonId = useId();
  return (
    <div className={classNames("figure", isMain && "figure-main", className)}>
      <dt id={labelId} className="figure-label">
        {label}
      </dt>
      <dd className="figure-value">
        {onPress ? (
          <button
            type="button"
            id={buttonId}
            className="figure-button"
            // Includes the label, because the Tab key only stops at the value, which says nothing alone.
            aria-labelledby={`${labelId} ${buttonId}`}
            onClick={onPress}
          >
            <span className="figure-text">{value}</span>
            <DisclosureArrow />
          </button>
        ) : (
          value
        )}
      </dd>
      {image && <dd className="figure-image">{image}</dd>}
    </div>
  );
}
