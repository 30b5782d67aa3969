import { classNames } from "../../shared/ui/classNames.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { ignoreSecondClick } from "../../shared/ui/input/taps.ts";
import "./icon-button.css";

type Props = {
  src: string;
  /** The name for screen readers. It is also the tooltip. */
  label: string;
  onPress: () => void;
  /** The button deletes something, so it is red. */
  isDestructive?: boolean;
  disabled?: boolean | undefined;
  className?: string | undefined;
};

export function IconButton({ src, label, onPress, isDestructive, disabled, className }: Props) {
  return (
    <button
      type="button"
      className={classNames("embedded-icon-btn", isDestructive && "is-deleting", className)}
      title={label}
      aria-label={label}
      disabled={disabled}
      // Ignore the second half of a double click. Another item may have moved below the pointer, and would
      // also be deleted.
      onClick={isDestructive ? ignoreSecondClick(onPress) : onPress}
    >
      <Icon src={src} />
    </button>
  );
}
