/** How a ring shows a value: from where to where its scale runs, and where the filling starts. */
export interface SolidScale {
  readonly y: number;
  readonly min: number;
  readonly max: number;
  /** None: the filling starts where the scale does. */
  readonly threshold: number | null;
}

interface Given extends Omit<SolidScale, "threshold"> {
  /** The value before it was cut to fit the scale. */
  readonly uncappedY: number;
}

/** A whole ring runs downwards, so that a scale from its end to zero fills it clockwise. */
function orientCircle({ y, min, max, uncappedY }: Given): SolidScale {
  const given = { y, min, max, threshold: 0 };
  if (min <= 0 && max >= 0) {
    if (y < 0) return { ...given, min: 0, max: min };
    return y > 0 ? { ...given, min: max, max: 0 } : given;
  }
  if (max < 0) {
    if (y < 0 && uncappedY > 0) return { ...given, y: uncappedY };
    return y < 0 ? { ...given, min: max, max: min, threshold: null } : given;
  }
  if (y > 0 && uncappedY < 0) return { ...given, threshold: null };
  return { ...given, min: max, max: min, threshold: min };
}

function orientHalf({ y, min, max }: Given): SolidScale {
  const given = { y, min, max, threshold: 0 };
  if (min > 0) return { ...given, threshold: null };
  if (max < 0) return given;
  if (y < 0 && min !== 0) return { ...given, max: 0 };
  return y > 0 && max !== 0 ? { ...given, min: 0 } : given;
}

/** Where a scale crosses zero, a ring shows only the side on which the value lies. */
export function orientScale(given: Given, isCircle: boolean): SolidScale {
  return isCircle ? orientCircle(given) : orientHalf(given);
}
