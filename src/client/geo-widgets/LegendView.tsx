import type { ReactNode } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import type { LegendBucket, LegendKey, LegendLayer } from "./Legend.ts";
import "./legend.css";

type Props = { layers: readonly LegendLayer[]; label: string };

export function LegendView({ layers, label }: Props) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users must be able to scroll the legend.
    <section className="geo-legend" aria-label={label} tabIndex={0}>
      {layers.map(({ keys = [], layerIndex, layerType, name, tooltip }, position) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: layers are never reordered.
          key={position}
          className="geo-legend-layer"
          layer-type={layerType}
          layer-index={layerIndex}
        >
          <h3 title={tooltip}>{name}</h3>
          {keys.map((each, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: keys are never reordered.
            <LegendKeyView key={index} {...each} />
          ))}
        </div>
      ))}
    </section>
  );
}

function LegendKeyView({ buckets = [], editable, name, styleType, type }: LegendKey) {
  return (
    <div className={`key-editable-${editable ?? false}`}>
      <p className="geo-legend-key" key-style={styleType}>
        {name}
      </p>
      <ul className={classNames("buckets", type)}>
        {buckets.map((bucket, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: buckets are never reordered.
          <li key={index} title={bucket.tooltip}>
            <BucketIcon {...bucket} />
            {bucket.label}
          </li>
        ))}
      </ul>
    </div>
  );
}

/** Each shape fills a square of 100 by 100. */
const SHAPES: Readonly<Record<string, ReactNode>> = {
  square: <rect width="100" height="100" />,
  circle: <circle cx="50" cy="50" r="50" />,
  triangle: <polygon points="50,0 0,100 100,100" />,
  star: (
    <path d="M50 0l15.5 32.9 34.5 5.3-25 25.6 5.9 36.2L50 82.9 19.1 100 25 63.8 0 38.2l34.5-5.3z" />
  ),
  cross: <path d="M100 37.5H62.5V0h-25v37.5H0v25h37.5V100h25V62.5H100z" />,
  x: (
    <path d="M100 20.4L79.6 0 50 29.6 20.4 0 0 20.4 29.6 50 0 79.6 20.4 100 50 70.4 79.6 100 100 79.6 70.4 50z" />
  ),
};

/** About as high as the text beside it. */
const DEFAULT_ICON_PX = 12;

function BucketIcon({ color, shape = "", size = DEFAULT_ICON_PX }: LegendBucket) {
  if (!Object.hasOwn(SHAPES, shape)) return null;
  return (
    <svg aria-hidden="true" width={size} height={size} viewBox="0 0 100 100" fill={color}>
      {SHAPES[shape]}
    </svg>
  );
}
