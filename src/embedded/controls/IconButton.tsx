import { classNames } from "../../shared/ui/classNames.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { ignoreSecondHalf } from "../../shared/ui/input/taps.ts";
import "./icon-button.css";

type Props = {
  src: string;
  /** Names it for screen readers, and under the pointer. */
  label: string;
  onPress: () => void;
  /** It takes something away for good. */
  isDeleting?: boolean;
  disabled?: boolean | undefined;
  className?: string | undefined;
};

/** An icon that acts, without a border of its own. */
export function IconButton({ src, label, onPress, isDeleting, disabled, className }: Props) {
  return (
    <button
      type="button"
      className={classNames("embedded-icon-btn", isDeleting && "is-deleting", className)}
      title={label}
      aria-label={label}
      disabled={disabled}
      // The second click of two was meant for what is gone, not for what has taken its place.
      onClick={isDeleting ? ignoreSecondHalf(onPress) : onPress}
    >
      <Icon src={src} />
    </button>
  );
}
