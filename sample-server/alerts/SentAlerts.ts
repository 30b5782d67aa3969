import type { Company } from "../company/company.ts";
import { EventStreams } from "./EventStreams.ts";
import { ALERT_JOBS, type AlertJob, findJobMessage } from "./sampleAlerts.ts";

/** The age of the oldest alert when the server starts. */
const HISTORY_DAYS = 9;
/**
 * Older alerts are read when the server starts. No job ran between 3 and 4 days ago, so tests have the same
 * result at any time of day.
 */
const UNREAD_DAYS = 3.5;
const MS_PER_DAY = 86_400_000;

/** A run of a job in which at least one member met the criteria. */
export interface JobRun {
  readonly id: string;
  readonly job: AlertJob;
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
  readonly unsubscribedJobs: Set<AlertJob>;
}

/** The alerts that the jobs have sent to each user. */
export class SentAlerts {
  readonly #getCompany: () => Company;
  readonly #recipients = new Map<string, Recipient>();
  readonly #deletedJobs = new Set<AlertJob>();
  readonly #streams = new EventStreams(() => this.runJobs());
  #runs: readonly JobRun[] | undefined;

  constructor(getCompany: () => Company) {
    this.#getCompany = getCompany;
  }

  getAlerts(userName: string): readonly SentAlert[] {
    return this.#getRecipient(userName).alerts;
  }

  /** Returns undefined if the user never got this alert, or if its job was deleted. */
  findAlert(userName: string, id: unknown): SentAlert | undefined {
    const alert = this.getAlerts(userName).find((each) => each.id === id);
    return alert && this.isJobDeleted(alert.run.job) ? undefined : alert;
  }

  isJobDeleted(job: AlertJob): boolean {
    return this.#deletedJobs.has(job);
  }

  unsubscribe(userName: string, { run }: SentAlert): void {
    this.#getRecipient(userName).unsubscribedJobs.add(run.job);
  }

  deleteJob(jobName: string): void {
    for (const job of ALERT_JOBS) if (job.jobName === jobName) this.#deletedJobs.add(job);
  }

  /** Returns an event stream with all alerts that the user gets from now on. */
  openEventStream(userName: string, signal: AbortSignal): Response {
    this.#getRecipient(userName);
    return this.#streams.openStream(userName, signal);
  }

  closeEventStreams(): void {
    this.#streams.closeAll();
  }

  runJobs(): void {
    const jobs = ALERT_JOBS.filter((job) => !this.isJobDeleted(job));
    const runs = jobs.flatMap((job) => this.#runJob(job, 0, new Date()));
    this.#runs = [...this.#allRuns, ...runs];
    for (const [userName, { alerts, unsubscribedJobs }] of this.#recipients) {
      for (const run of runs.filter(({ job }) => !unsubscribedJobs.has(job))) {
        alerts.push({ id: crypto.randomUUID(), run, isRead: false });
        const { subject: title } = run.job;
        this.#streams.send(userName, { title, message: run.message, jobRunHistoryId: run.id });
      }
    }
  }

  #getRecipient(userName: string): Recipient {
    const existing = this.#recipients.get(userName);
    if (existing) return existing;
    const readSince = Date.now() - UNREAD_DAYS * MS_PER_DAY;
    const alerts = this.#allRuns.map((run) => ({
      id: crypto.randomUUID(),
      run,
      isRead: run.sentOn.getTime() < readSince,
    }));
    const recipient = { alerts, unsubscribedJobs: new Set<AlertJob>() };
    this.#recipients.set(userName, recipient);
    return recipient;
  }

  get #allRuns(): readonly JobRun[] {
    this.#runs ??= ALERT_JOBS.flatMap((job) => {
      const count = Math.ceil(HISTORY_DAYS / job.everyDays);
      const days = Array.from({ length: count }, (_, index) => index * job.everyDays);
      return days.flatMap((daysAgo) => this.#runJob(job, daysAgo, getRunTime(job, daysAgo)));
    });
    return this.#runs;
  }

  #runJob(job: AlertJob, daysAgo: number, sentOn: Date): readonly JobRun[] {
    const message = findCachedMessage(this.#getCompany(), job, daysAgo);
    return message === undefined ? [] : [{ id: crypto.randomUUID(), job, message, sentOn }];
  }
}

/**
 * Returns the time of the latest run that is at least `daysAgo` days old. Jobs run shortly after 6:00, so
 * early in the morning, the last run was yesterday.
 */
function getRunTime({ id }: AlertJob, daysAgo: number): Date {
  const morning = new Date();
  morning.setHours(6, id, 0, 0);
  if (morning.getTime() > Date.now()) morning.setDate(morning.getDate() - 1);
  morning.setDate(morning.getDate() - daysAgo);
  return morning;
}

/** Caches the messages, because searching the figures takes a while. */
const messageCache = new WeakMap<Company, Map<string, string | undefined>>();

function findCachedMessage(company: Company, job: AlertJob, daysAgo: number): string | undefined {
  const messages = messageCache.get(company) ?? new Map<string, string | undefined>();
  messageCache.set(company, messages);
  const key = `${job.id} ${daysAgo}`;
  if (!messages.has(key)) messages.set(key, findJobMessage(company, job, daysAgo));
  return messages.get(key);
}
