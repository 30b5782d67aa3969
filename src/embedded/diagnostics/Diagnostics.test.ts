import { afterEach, expect, test, vi } from "vitest";
import { Diagnostics } from "./Diagnostics.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("an exported field can't start a new row, or run as a formula", async () => {
  const traces = [
    { traceId: "a1", operationName: "Open", duration: 12 },
    { traceId: "a0", operationName: "=1+1", duration: 12 },
    { traceId: "a2", operationName: 'Save "Plan", again\nand again', duration: "1,5 s" },
  ];
  vi.stubGlobal("fetch", async () => Response.json(traces));
  const diagnostics = new Diagnostics();
  await diagnostics.exchange.load();
  expect(diagnostics.tracesAsCsv).toBe(
    `a1,Open,12\na0,'=1+1,12\na2,"Save ""Plan"", again\nand again","1,5 s"`,
  );
});

test("if the server doesn't support traces, the user sees this and can't retry", async () => {
  vi.stubGlobal("RESOURCES", { NOT_OFFERED: "Not offered" });
  vi.stubGlobal("fetch", async () => new Response("<html>", { status: 404 }));
  const { exchange } = new Diagnostics();
  await exchange.load();
  expect(exchange).toMatchObject({ message: "Not offered", canRetry: false, isLoading: false });
});

test("after a second copy, the new trace id is marked as copied for the full two seconds", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { clipboard: { writeText: async () => {} } });
  const diagnostics = new Diagnostics();
  await diagnostics.copyTraceId("a1");
  vi.advanceTimersByTime(1500);
  await diagnostics.copyTraceId("a2");
  vi.advanceTimersByTime(1500);
  expect(diagnostics.copiedTraceId).toBe("a2");
  vi.advanceTimersByTime(500);
  expect(diagnostics.copiedTraceId).toBeUndefined();
});
