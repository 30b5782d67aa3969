/** The scale of a gauge that is drawn as a ring, and where the filled part of the ring starts. */
export interface RingScale {
  readonly y: number;
  readonly min: number;
  readonly max: number;
  /** The value at which the filled part starts. Null stands for the start of the scale. */
  readonly threshold: number | null;
}

interface GaugeValue extends Omit<RingScale, "threshold"> {
  /** The actual value, if the server has limited `y` to the scale. */
  readonly uncappedY: number;
}

/** The scale of a full ring runs downwards. Otherwise, positive values would fill it counterclockwise. */
function createFullRingScale({ y, min, max, uncappedY }: GaugeValue): RingScale {
  const original = { y, min, max, threshold: 0 };
  if (min <= 0 && max >= 0) {
    if (y < 0) return { ...original, min: 0, max: min };
    return y > 0 ? { ...original, min: max, max: 0 } : original;
  }
  if (max < 0) {
    if (y < 0 && uncappedY > 0) return { ...original, y: uncappedY };
    return y < 0 ? { ...original, min: max, max: min, threshold: null } : original;
  }
  if (y > 0 && uncappedY < 0) return { ...original, threshold: null };
  return { ...original, min: max, max: min, threshold: min };
}

function createHalfRingScale({ y, min, max }: GaugeValue): RingScale {
  const original = { y, min, max, threshold: 0 };
  if (min > 0) return { ...original, threshold: null };
  if (max < 0) return original;
  if (y < 0 && min !== 0) return { ...original, max: 0 };
  return y > 0 && max !== 0 ? { ...original, min: 0 } : original;
}

/** If a scale includes zero, the ring shows only the side of zero on which the value is. */
export function createRingScale(gaugeValue: GaugeValue, isCircle: boolean): RingScale {
  return isCircle ? createFullRingScale(gaugeValue) : createHalfRingScale(gaugeValue);
}
