import type { makeData } from "./data.ts";

/**
 * `ag.mjs` isn't written in TypeScript, because its package is only installed when the benchmark first runs.
 */
export declare function show(element: HTMLElement, data: ReturnType<typeof makeData>): void;
