import { onTestFinished, vi } from "vitest";

/**
 * For the rest of the test, `getBoundingClientRect` ignores `zoom`, as in Safari and in Chromium before 128.
 */
export function mockIgnoredZoom(): void {
  const { prototype } = Element;
  const { currentCSSZoom } = Object.getOwnPropertyDescriptors(prototype);
  const measure = prototype.getBoundingClientRect;
  vi.spyOn(prototype, "getBoundingClientRect").mockImplementation(function (this: Element) {
    const { x, y, width, height } = measure.call(this);
    const zoom = Number(currentCSSZoom.get?.call(this));
    return new DOMRect(x / zoom, y / zoom, width / zoom, height / zoom);
  });
  Reflect.deleteProperty(prototype, "currentCSSZoom");
  onTestFinished(() => {
    Object.defineProperty(prototype, "currentCSSZoom", currentCSSZoom);
    vi.restoreAllMocks();
  });
}
