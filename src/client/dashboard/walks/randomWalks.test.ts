import { expect, onTestFailed, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { createRandom } from "../../../../tests/createRandom.ts";
import { openSample, waitForAnswers } from "../dashboardFixture.ts";
import { readShownFigures } from "../shownWidgetsFixture.ts";
import { addChoice, choiceKinds, makeChoice } from "./choiceKindsFixture.ts";
import { events } from "./eventsFixture.ts";
import { currentOf, type OpenedSample, type UserChoice } from "./userChoiceFixture.ts";

/**
 * By default, the tests run those walks that have found most faults so far. `WALKS=500 FIRST=1000` runs more
 * of them, and others.
 */
const { WALKS = "20", FIRST = "151" } = process.env;
const MAX_STEPS = 7;

const DASHBOARDS = [
  "Linked Widgets",
  "Sales Overview",
  "Several Dates",
  "Store Manager's Day",
  "Own Choices of Members",
  "Explore Mode",
  "Map of the Stores",
];

/** Kinds of choices that change the same things, and may therefore conflict. */
const THEMES = [
  ["filter", "press", "path"],
  ["collection", "filter", "area", "path"],
  ["area", "drillArea", "filter", "path"],
  ["dates", "ownDates", "press"],
  ["ownFilter", "filter", "path", "measure"],
  ["prices", "explore", "settings"],
  ["focus", "drillDown", "drillUp", "filter"],
  ["group", "drillDown", "drillUp", "path", "explore"],
  ["measure", "sort", "group", "explore"],
  ["column", "measure", "sort"],
  ["rows", "sort", "filter", "drillDown", "drillUp"],
];

/** Simulates a user who makes random choices in a dashboard, while random events happen to it. */
class Walker {
  readonly #visit: OpenedSample;
  readonly #random: (limit: number) => number;
  readonly #theme: readonly string[];
  /**
   * The widgets and filters that the user has changed. The next choice prefers them, because changes of the
   * same one are more likely to conflict.
   */
  readonly #changedTargets = new Set<string>();
  readonly log: string[] = [];
  choices: readonly UserChoice[] = [];

  constructor(seed: number, visit: OpenedSample) {
    this.#random = createRandom(seed);
    this.#visit = visit;
    this.#theme = this.#pick(THEMES) ?? [];
  }

  async walk(): Promise<void> {
    const steps = 3 + this.#random(MAX_STEPS - 2);
    for (let step = 0; step < steps; step++) {
      await (step > 0 && this.#random(3) === 0 ? this.#triggerEvent() : this.#makeChoice());
    }
  }

  async #triggerEvent(): Promise<void> {
    const name = this.#pick(Object.keys(events)) ?? "";
    this.log.push(`(${name})`);
    await events[name]?.(this.#visit);
    await waitForAnswers();
  }

  async #makeChoice(): Promise<void> {
    const choice = this.#choose();
    if (!choice) return;
    this.log.push(describeChoice(choice));
    await makeChoice(this.#visit, choice);
    this.choices = addChoice(this.choices, choice);
  }

  #choose(): UserChoice | undefined {
    const kind = this.#pick(this.#random(5) > 0 ? this.#theme : Object.keys(choiceKinds)) ?? "";
    const aims = choiceKinds[kind]?.offer(currentOf(this.#visit), this.#visit.app) ?? [];
    const known = aims.filter(({ of }) => this.#changedTargets.has(of));
    const aim = this.#pick(known.length > 0 ? known : aims);
    if (!aim) return undefined;
    this.#changedTargets.add(aim.of);
    return { kind, ...aim };
  }

  #pick<T>(list: readonly T[]): T | undefined {
    return list[this.#random(list.length)];
  }
}

const describeChoice = ({ kind, of, choice }: UserChoice) => `${kind} ${of}: ${choice}`;

const SERVERS = { standard: DATA_SET.standard, strict: DATA_SET.strict, older: DATA_SET.older };
const walks = Object.entries(SERVERS).flatMap(([server, dataSet]) =>
  Array.from({ length: Number(WALKS) }, (_, index) => {
    const seed = Number(FIRST) + index;
    return { server, seed, dataSet, name: DASHBOARDS[seed % DASHBOARDS.length] ?? "" };
  }),
);

test.each(walks)(
  "after random choices and events, $name shows the same figures as after the choices alone ($server server, walk $seed)",
  async ({ dataSet, name, seed }) => {
    const visit = await openSample(name, { dataSet });
    const walker = new Walker(seed, visit);
    onTestFailed(() => {
      // biome-ignore lint/suspicious/noConsole: this helps to find the fault.
      console.warn(
        [...walker.log, "It is to show no more than:", ...walker.choices.map(describeChoice)].join(
          "\n",
        ),
      );
    });
    await walker.walk();
    const plain = await openSample(name, { dataSet });
    for (const choice of walker.choices) await makeChoice(plain, choice);
    const differences = listDifferences(
      await readShownFigures(visit.app),
      await readShownFigures(plain.app),
    );
    expect(differences, differences.slice(0, 5).join("\n")).toEqual([]);
    expect(visit.server.refusals).toEqual([]);
  },
);

function listDifferences(one: unknown, other: unknown, path = ""): readonly string[] {
  if (one === other) return [];
  if (!(one instanceof Object && other instanceof Object)) {
    return [`${path}: ${JSON.stringify(one)}, not ${JSON.stringify(other)}`];
  }
  const names = new Set([...Object.keys(one), ...Object.keys(other)]);
  return [...names].flatMap((name) =>
    listDifferences(Reflect.get(one, name), Reflect.get(other, name), `${path}.${name}`),
  );
}
