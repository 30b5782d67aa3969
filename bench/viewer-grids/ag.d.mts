/**
 * `ag.mjs` isn't written in TypeScript, because its package is only installed when the benchmark first runs.
 */
export declare function show(element: HTMLElement): void;
export declare function expandFirst(): Promise<void>;
