import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ToggleSwitch } from "./ToggleSwitch.tsx";

test("a script can press the switch by its item id", async () => {
  const onChange = vi.fn();
  const { container } = await render(
    <ToggleSwitch label="Location" itemId="location" checked={false} onChange={onChange} />,
  );
  container.querySelector<HTMLElement>("[data-item-id=location]")?.click();
  expect(onChange).toHaveBeenCalledExactlyOnceWith(true);
});
