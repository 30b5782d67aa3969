const DAY = 86_400_000;

/** Returns a random number generator that gives the same numbers in every run. */
function createRandom(seed) {
  let state = seed;
  return () => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };
}

function makeValues(next, count) {
  let level = 50 + next() * 50;
  return Array.from({ length: count }, () => {
    level = Math.max(level + (next() - 0.48) * 12, 5);
    return Math.round(level * 10) / 10;
  });
}

/** Returns data for one chart: `columns` for members, `lines` or stacked `areas` for days. */
function makeData(kind, series, count, seed) {
  const next = createRandom(seed);
  return {
    kind,
    names: Array.from({ length: count }, (_, index) => `Member ${index + 1}`),
    times: Array.from({ length: count }, (_, index) => Date.UTC(2021, 0, 1) + index * DAY),
    series: Array.from({ length: series }, () => makeValues(next, count)),
  };
}

/** Returns a tree map of 20 cells with 25 cells in each. Every cell has a value that sets its colour. */
function makeCells(seed) {
  const next = createRandom(seed);
  const cells = Array.from({ length: 20 }, (_, outer) =>
    Array.from({ length: 25 }, (_, inner) => ({
      name: `Member ${outer * 25 + inner + 1}`,
      value: Math.round(10 + next() ** 3 * 500),
      colorValue: Math.round(next() * 100),
    })),
  );
  return { kind: "cells", cells };
}

function makePoints(count, seed) {
  const next = createRandom(seed);
  const spread = () => Math.round((next() + next() + next()) * 3000) / 10;
  return { kind: "points", points: Array.from({ length: count }, () => [spread(), spread()]) };
}

/** Returns a heat map with `size` rows of `size` blocks. */
function makeBlocks(size, seed) {
  const next = createRandom(seed);
  const blocks = Array.from({ length: size * size }, (_, place) => [
    place % size,
    Math.floor(place / size),
    Math.round(next() * 100),
  ]);
  return { kind: "blocks", size, blocks };
}

const tile = { width: 350, height: 220 };
const dashboard = [
  ["columns", 3, 12],
  ["lines", 2, 60],
  ["areas", 4, 24],
];

/**
 * The charts of each scenario, which are drawn on one page. `data` returns the data of a chart for a round.
 */
export const scenarios = {
  "6 series by 50 members": [
    { width: 900, height: 400, data: (round) => makeData("columns", 6, 50, round + 1) },
  ],
  "3 series by 1,500 days": [
    { width: 900, height: 400, data: (round) => makeData("lines", 3, 1500, round + 1) },
  ],
  "a tree map of 500 cells": [{ width: 900, height: 400, data: (round) => makeCells(round + 1) }],
  "5,000 points": [{ width: 900, height: 400, data: (round) => makePoints(5000, round + 1) }],
  "50 by 50 blocks": [{ width: 900, height: 400, data: (round) => makeBlocks(50, round + 1) }],
  "a dashboard of 12 charts": Array.from({ length: 12 }, (_, index) => {
    const [kind, series, count] = dashboard[index % 3];
    return { ...tile, data: (round) => makeData(kind, series, count, round * 12 + index + 1) };
  }),
  "a page of 12 gauges": Array.from({ length: 12 }, (_, index) => ({
    ...tile,
    data: (round) => makeData("gauges", 1, 1, round * 12 + index + 1),
  })),
};
