import type { CDPSession } from "playwright";

interface TraceEvent {
  readonly name: string;
  readonly ph: string;
  readonly pid: number;
  readonly tid: number;
  readonly dur?: number;
  /** The microseconds of processor time, which don't include other work on the machine. */
  readonly tdur?: number;
  readonly args: { readonly name?: string };
}

/**
 * The trace events of tasks, and of the promise callbacks that run after them, such as those that handle an
 * answer of the server.
 */
const TASK_EVENTS = ["ThreadControllerImpl::RunTask", "BlinkScheduler_PerformMicrotaskCheckpoint"];

/** Returns how many milliseconds each task of the page's main thread takes while the function runs. */
export async function measureTasks(
  session: CDPSession,
  act: () => Promise<unknown>,
): Promise<number[]> {
  const events: TraceEvent[] = [];
  session.on("Tracing.dataCollected", ({ value }) => {
    events.push(...(value as unknown as TraceEvent[]));
  });
  // Recording more kinds of events would make the tasks longer.
  await session.send("Tracing.start", { categories: "toplevel", transferMode: "ReportEvents" });
  await act();
  const isComplete = new Promise((resolve) => session.once("Tracing.tracingComplete", resolve));
  await session.send("Tracing.end");
  await isComplete;
  const threads = events
    .filter(({ name, args }) => name === "thread_name" && args.name === "CrRendererMain")
    .map(({ pid, tid }) => `${pid} ${tid}`);
  return events
    .filter(({ ph, name }) => ph === "X" && TASK_EVENTS.includes(name))
    .filter(({ pid, tid }) => threads.includes(`${pid} ${tid}`))
    .map(({ dur = 0, tdur = dur }) => tdur / 1000);
}
