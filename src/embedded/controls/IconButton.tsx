import type { MouseEvent } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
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
  const press = ({ detail }: MouseEvent) => {
    // The second click of a double one was meant for what is gone, not for what has taken its place.
    if (!isDeleting || detail < 2) onPress();
  };
  return (
    <button
      type="button"
      className={classNames("embedded-icon-btn", isDeleting && "is-deleting", className)}
      title={label}
      aria-label={label}
      disabled={disabled}
      onClick={press}
    >
      <Icon src={src} />
    </button>
  );
}
