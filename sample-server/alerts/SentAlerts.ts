import type { Company } from "../company/company.ts";
import { EventStreams } from "./EventStreams.ts";
import { JOBS, type Job, runJob } from "./sampleAlerts.ts";

/** How far back the history goes when the server starts. */
const HISTORY_DAYS = 9;
/**
 * Older alerts count as read. No alert in the history is between 3 and 4 days old. So the time at which a
 * test runs makes no difference.
 */
const READ_DAYS = 3.5;
const MS_PER_DAY = 86_400_000;

/** A run of a job that has found something. */
export interface JobRun {
  readonly id: string;
  readonly job: Job;
  readonly message: string;
  readonly sentOn: Date;
}

export interface SentAlert {
  readonly id: string;
  readonly run: JobRun;
  isRead: boolean;
}

interface Recipient {
  readonly alerts: SentAlert[];
  /** The jobs from which the user has unsubscribed. */
  readonly unwanted: Set<Job>;
}

/** The alerts that the jobs have sent to each user. */
export class SentAlerts {
  readonly #getCompany: () => Company;
  readonly #recipients = new Map<string, Recipient>();
  readonly #deleted = new Set<Job>();
  readonly #streams = new EventStreams(() => this.runJobs());
  #runs: readonly JobRun[] | undefined;

  constructor(getCompany: () => Company) {
    this.#getCompany = getCompany;
  }

  of(userName: string): readonly SentAlert[] {
    return this.#recipient(userName).alerts;
  }

  /** Returns undefined if the user never got this alert, or if its job was deleted. */
  find(userName: string, id: unknown): SentAlert | undefined {
    const alert = this.of(userName).find((each) => each.id === id);
    return alert && this.isDeleted(alert.run.job) ? undefined : alert;
  }

  isDeleted(job: Job): boolean {
    return this.#deleted.has(job);
  }

  unsubscribe(userName: string, { run }: SentAlert): void {
    this.#recipient(userName).unwanted.add(run.job);
  }

  deleteJob(jobName: string): void {
    for (const job of JOBS) if (job.jobName === jobName) this.#deleted.add(job);
  }

  /** Returns an event stream with all alerts that the user gets from now on. */
  listen(userName: string, signal: AbortSignal): Response {
    this.#recipient(userName);
    return this.#streams.open(userName, signal);
  }

  hangUp(): void {
    this.#streams.close();
  }

  runJobs(): void {
    const jobs = JOBS.filter((job) => !this.isDeleted(job));
    const runs = jobs.flatMap((job) => this.#run(job, 0, new Date()));
    this.#runs = [...this.#allRuns, ...runs];
    for (const [userName, { alerts, unwanted }] of this.#recipients) {
      for (const run of runs.filter(({ job }) => !unwanted.has(job))) {
        alerts.push({ id: crypto.randomUUID(), run, isRead: false });
        const { subject: title } = run.job;
        this.#streams.send(userName, { title, message: run.message, jobRunHistoryId: run.id });
      }
    }
  }

  #recipient(userName: string): Recipient {
    const known = this.#recipients.get(userName);
    if (known) return known;
    const readSince = Date.now() - READ_DAYS * MS_PER_DAY;
    const alerts = this.#allRuns.map((run) => ({
      id: crypto.randomUUID(),
      run,
      isRead: run.sentOn.getTime() < readSince,
    }));
    const recipient = { alerts, unwanted: new Set<Job>() };
    this.#recipients.set(userName, recipient);
    return recipient;
  }

  get #allRuns(): readonly JobRun[] {
    this.#runs ??= JOBS.flatMap((job) => {
      const count = Math.ceil(HISTORY_DAYS / job.everyDays);
      const days = Array.from({ length: count }, (_, index) => index * job.everyDays);
      return days.flatMap((daysAgo) => this.#run(job, daysAgo, morningOf(job, daysAgo)));
    });
    return this.#runs;
  }

  #run(job: Job, daysAgo: number, sentOn: Date): readonly JobRun[] {
    const message = findMessage(this.#getCompany(), job, daysAgo);
    return message === undefined ? [] : [{ id: crypto.randomUUID(), job, message, sentOn }];
  }
}

/** The jobs run at different times after 6:00. Before that time, the last run was yesterday. */
function morningOf({ id }: Job, daysAgo: number): Date {
  const morning = new Date();
  morning.setHours(6, id, 0, 0);
  if (morning.getTime() > Date.now()) morning.setDate(morning.getDate() - 1);
  morning.setDate(morning.getDate() - daysAgo);
  return morning;
}

/** The messages of all runs. Searching the figures takes a while, and they never change. */
const found = new WeakMap<Company, Map<string, string | undefined>>();

function findMessage(company: Company, job: Job, daysAgo: number): string | undefined {
  const messages = found.get(company) ?? new Map<string, string | undefined>();
  found.set(company, messages);
  const key = `${job.id} ${daysAgo}`;
  if (!messages.has(key)) messages.set(key, runJob(company, job, daysAgo));
  return messages.get(key);
}
