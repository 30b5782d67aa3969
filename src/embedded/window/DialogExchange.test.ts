import { expect, test, vi } from "vitest";
import { DialogExchange } from "./DialogExchange.ts";

test("data that is being saved isn't sent again, even if the dialog loads other data meanwhile", async () => {
  const exchange = new DialogExchange(async () => {});
  await exchange.load();
  let finish = () => {};
  const write = vi.fn(
    () =>
      new Promise<void>((resolve) => {
        finish = resolve;
      }),
  );
  const saving = exchange.save(write);
  await exchange.reload();
  expect(exchange.isLoading).toBe(true);
  expect(await exchange.save(write)).toBe(false);
  finish();
  expect(await saving).toBe(true);
  expect(exchange).toMatchObject({ isLoading: false, isReady: true });
  expect(write).toHaveBeenCalledOnce();
});
