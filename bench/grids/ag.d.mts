import type { makeData } from "./data.ts";

/** Plain script, since its package is only there once something has been measured. */
export declare function show(element: HTMLElement, data: ReturnType<typeof makeData>): void;
