import type { ComponentProps } from "react";

/** Three circles as one shape: all that any of them holds. */
export function MergeAllIcon(props: ComponentProps<"svg">) {
  return (
    <svg viewBox="0 0 100 100" aria-hidden="true" {...props}>
      <path
        fill="#3a74ba"
        d="M50 6a29 29 0 0 1 27.7 37.6A29 29 0 1 1 50 85.2 29 29 0 1 1 22.3 43.6 29 29 0 0 1 50 6z"
      />
    </svg>
  );
}
