import { useEffect, useRef } from "react";
import { log } from "../core/log.ts";
import { toBarcode } from "./barcode.ts";
import "./barcode-image.css";

const BARCODE_SIZES = { width: 2.5, height: 30, margin: 2 };

type Props = { value: string; itemId: string };

/** Draws a value as a barcode. Draws nothing if it is not a valid code. */
export function BarcodeImage({ value, itemId }: Props) {
  const image = useRef<SVGSVGElement>(null);
  useEffect(() => {
    let isCurrent = true;
    void draw();
    return () => {
      isCurrent = false;
    };

    async function draw(): Promise<void> {
      try {
        const { default: JsBarcode } = await import("jsbarcode");
        const { format, code } = toBarcode(value);
        // Without `valid`, the library throws an error for invalid codes.
        const options = { ...BARCODE_SIZES, format, valid: () => undefined };
        if (isCurrent && image.current) JsBarcode(image.current, code, options);
      } catch (error) {
        log.debug("A barcode could not be drawn", error);
      }
    }
  }, [value]);
  return (
    <svg
      // A new element for each value. Otherwise, an invalid code would keep the bars of the previous one.
      key={value}
      ref={image}
      className="barcode"
      data-item-id={itemId}
      role="img"
      aria-label={value}
    />
  );
}
