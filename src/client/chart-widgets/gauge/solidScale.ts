/** The scale of a ring, and where its filled part starts. */
export interface SolidScale {
  readonly y: number;
  readonly min: number;
  readonly max: number;
  /** The value at which the filled part starts. Null stands for the start of the scale. */
  readonly threshold: number | null;
}

interface Given extends Omit<SolidScale, "threshold"> {
  /** The actual value, if the server has limited `y` to the scale. */
  readonly uncappedY: number;
}

/** The scale of a full ring runs downwards. Otherwise, positive values would fill it counterclockwise. */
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

/** If a scale includes zero, the ring shows only the side of zero on which the value is. */
export function orientScale(given: Given, isCircle: boolean): SolidScale {
  return isCircle ? orientCircle(given) : orientHalf(given);
}
