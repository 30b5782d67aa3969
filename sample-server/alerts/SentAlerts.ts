import type { Company } from "../company/company.ts";
import { EventStreams } from "./EventStreams.ts";
import { JOBS, type Job, runJob } from "./sampleAlerts.ts";

/** The age of the oldest alert when the server starts. */
const HISTORY_DAYS = 9;
/**
 * Older alerts are read when the server starts. No job ran between 3 and 4 days ago, so tests have the same
 * result at any time of day.
 */
const READ_DAYS = 3.5;
const MS_PER_DAY = 86_400_000;

/** A run of a job in which at least one member met the criteria. */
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

/**
 * Returns the time of the latest run that is at least `daysAgo` days old. Jobs run shortly after 6:00, so
 * early in the morning, the last run was yesterday.
 */
function morningOf({ id }: Job, daysAgo: number): Date {
  const morning = new Date();
  morning.setHours(6, id, 0, 0);
  if (morning.getTime() > Date.now()) morning.setDate(morning.getDate() - 1);
  morning.setDate(morning.getDate() - daysAgo);
  return morning;
}

/** Caches the messages, because searching the figures takes a while. */
const found = new WeakMap<Company, Map<string, string | undefined>>();

function findMessage(company: Company, job: Job, daysAgo: number): string | undefined {
  const messages = found.get(company) ?? new Map<string, string | undefined>();
  found.set(company, messages);
  const key = `${job.id} ${daysAgo}`;
  if (!messages.has(key)) messages.set(key, runJob(company, job, daysAgo));
  return messages.get(key);
}
