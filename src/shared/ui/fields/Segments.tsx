import { useId } from "react";
import { Badge } from "../Badge.tsx";
import { classNames } from "../classNames.ts";
import { Icon } from "../Icon.tsx";
import "./segments.css";

type Segment<Value extends string> = {
  readonly value: Value;
  readonly text: string;
  /** Shown instead of the text, which is then only for screen readers and the tooltip. */
  readonly icon?: string;
  readonly badge?: string | undefined;
  readonly isDisabled?: boolean;
  /** By default, this is the value. */
  readonly itemId?: string;
};

type Props<Value extends string> = {
  label: string;
  segments: readonly Segment<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** With true, the segments take the full width, in equal parts. */
  isFullWidth?: boolean;
};

/** A few options beside each other in a bar, of which one is selected. */
export function Segments<Value extends string>(props: Props<Value>) {
  const { label, segments, value, onChange, isFullWidth } = props;
  const name = useId();
  return (
    <fieldset className={classNames("segments", isFullWidth && "segments-wide")} aria-label={label}>
      {segments.map((segment) => (
        <label key={segment.value} className="segment" title={segment.text}>
          <input
            type="radio"
            className={classNames("segment-input", segment.value === value && "selected-tab")}
            data-item-id={segment.itemId ?? segment.value}
            name={name}
            aria-label={[segment.text, segment.badge].filter(Boolean).join(", ")}
            checked={segment.value === value}
            disabled={segment.isDisabled}
            onChange={() => onChange(segment.value)}
          />
          {segment.icon ? <Icon src={segment.icon} /> : segment.text}
          {segment.badge && <Badge text={segment.badge} />}
        </label>
      ))}
    </fieldset>
  );
}
