import { type ReactNode, useId, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./segmented-button.css";

interface Segment<Id extends string> {
  readonly id: Id;
  readonly icon: ReactNode;
  readonly text?: string;
  /** The name of a segment that only shows an icon. */
  readonly label?: string;
}

type Props<Id extends string> = {
  segments: readonly Segment<Id>[];
  /** The name of the group for screen readers. */
  label: string;
  /** The segment that is selected at first. By default, this is the first one. */
  initialId?: Id;
  onChange: (id: Id) => void;
  className?: string | undefined;
};

/** A row of buttons, one of which is always selected. */
export function SegmentedButton<Id extends string>(props: Props<Id>) {
  const { segments, label, initialId, onChange, className } = props;
  const name = useId();
  const [chosen, setChosen] = useState(initialId ?? segments[0]?.id);
  return (
    <div className={classNames("segmented-button", className)} role="radiogroup" aria-label={label}>
      {segments.map((segment) => (
        <label
          key={segment.id}
          className={classNames("segment", segment.id === chosen && "selected")}
          title={segment.label}
        >
          <input
            type="radio"
            className="segment-input"
            name={name}
            checked={segment.id === chosen}
            aria-label={segment.label}
            onChange={() => {
              setChosen(segment.id);
              onChange(segment.id);
            }}
          />
          <span className="segment-icon">{segment.icon}</span>
          {segment.text && <span className="segment-text">{segment.text}</span>}
        </label>
      ))}
    </div>
  );
}
