import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { BarcodePopup } from "./BarcodePopup.tsx";
import "../../../shared/ui/design.css";

/** The width of the white space that scanners need beside a barcode, as a multiple of the thinnest bar. */
const QUIET_ZONE = 7;

test.each(["2040185699871", "2040554149"])(
  "the barcode %s has enough white space on both sides for scanners",
  async (value) => {
    await render(<BarcodePopup value={value} onClose={() => undefined} />);
    const findBars = () =>
      [...document.querySelectorAll(".popup-modal svg g rect")]
        .map((bar) => bar.getBoundingClientRect())
        .filter(({ width }) => width > 0);
    await expect.poll(() => findBars().length).toBeGreaterThan(20);
    const bars = findBars();
    const thinnest = Math.min(...bars.map(({ width }) => width));
    const card = document.querySelector(".popup-modal")?.getBoundingClientRect();
    const left = Math.min(...bars.map((bar) => bar.left)) - (card?.left ?? 0);
    const right = (card?.right ?? 0) - Math.max(...bars.map((bar) => bar.right));
    expect(Math.min(left, right) / thinnest).toBeGreaterThan(QUIET_ZONE);
  },
);
