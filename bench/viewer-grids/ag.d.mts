/** Plain script, since its package is only there once something has been measured. */
export declare function show(element: HTMLElement): void;
export declare function openFirst(): Promise<void>;
