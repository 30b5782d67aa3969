import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { BarcodeImage } from "./BarcodeImage.tsx";

/** Returns the digits below the bars. */
const readDigits = (image: Element | null) =>
  [...(image?.querySelectorAll("text") ?? [])].map(({ textContent }) => textContent).join("");

test.each([
  ["ten digits", "1234567890", "012345678905"],
  ["ten zeros, whose check digit is 0", "0000000000", "000000000000"],
  ["thirteen digits", "4006381333931", "4006381333931"],
])("draws a barcode for %s", async (_, value, expected) => {
  const { container } = await render(<BarcodeImage value={value} itemId="ean-barcode" />);
  const image = container.querySelector("[data-item-id=ean-barcode]");
  await vi.waitFor(() => expect(readDigits(image)).toBe(expected));
  expect(image?.querySelectorAll("rect").length).toBeGreaterThan(20);
});

test("an invalid code draws nothing and takes up no space", async () => {
  const { container } = await render(
    <>
      <BarcodeImage value="12345678" itemId="short" />
      <BarcodeImage value="4006381333932" itemId="wrong" />
      <BarcodeImage value="1234567890" itemId="right" />
    </>,
  );
  const [short, wrong, right] = container.querySelectorAll("svg");
  await vi.waitFor(() => expect(readDigits(right ?? null)).not.toBe(""));
  for (const image of [short, wrong]) expect(image?.getBoundingClientRect().height).toBe(0);
});

test("an invalid code removes the bars of the previous value", async () => {
  const { container, rerender } = await render(<BarcodeImage value="1234567890" itemId="ean" />);
  const readImage = () => container.querySelector("svg");
  await vi.waitFor(() => expect(readDigits(readImage())).not.toBe(""));
  await rerender(<BarcodeImage value="12345678" itemId="ean" />);
  await vi.waitFor(() => expect(readImage()?.childElementCount).toBe(0));
  expect(readImage()?.getBoundingClientRect().height).toBe(0);
});
