/** Three overlapping circles, which represent the collections. */
const TOP = "M77 33a27 27 0 1 1-54 0 27 27 0 1 1 54 0z";
const LEFT = "M58 66a27 27 0 1 1-54 0 27 27 0 1 1 54 0z";
const RIGHT = "M96 66a27 27 0 1 1-54 0 27 27 0 1 1 54 0z";
const CIRCLES = TOP + LEFT + RIGHT;
/** The area that all three circles share. */
const SHARED_AREA = "M50 46.8A27 27 0 0 1 57.1 59.1 27 27 0 0 1 42.9 59.1 27 27 0 0 1 50 46.8z";
/** The area of the lower two circles without the upper one. */
const LOWER_AREA = "M76.2 39.9A27 27 0 1 1 50 85.2 27 27 0 1 1 23.8 39.9 27 27 0 0 0 76.2 39.9z";

export function MergeAllIcon() {
  return <MergeIcon filled={CIRCLES} />;
}

export function MergeSharedIcon() {
  return <MergeIcon filled={SHARED_AREA} />;
}

/**
 * Fills the areas that belong to only one circle. The shared area of all three is added once more, because
 * `evenodd` would fill it otherwise.
 */
export function MergeDifferentIcon() {
  return <MergeIcon filled={CIRCLES + SHARED_AREA} isOdd />;
}

export function MergeCheckedIcon() {
  return <MergeIcon filled={LOWER_AREA} />;
}

function MergeIcon({ filled, isOdd }: { filled: string; isOdd?: boolean }) {
  return (
    <svg viewBox="0 0 100 100" width="30" aria-hidden="true">
      <path fill="#3a74ba" fillRule={isOdd ? "evenodd" : "nonzero"} d={filled} />
      <path fill="none" stroke="#3a74ba" strokeWidth="3" d={CIRCLES} />
    </svg>
  );
}
