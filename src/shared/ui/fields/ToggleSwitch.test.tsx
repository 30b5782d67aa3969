import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ToggleSwitch } from "./ToggleSwitch.tsx";

test("what scripts find by its name is the switch itself", async () => {
  const onChange = vi.fn();
  const { container } = await render(
    <ToggleSwitch label="Location" itemId="location" checked={false} onChange={onChange} />,
  );
  container.querySelector<HTMLElement>("[data-item-id=location]")?.click();
  expect(onChange).toHaveBeenCalledExactlyOnceWith(true);
});
