declare const __APP_VERSION__: string;
declare const __APP_BUILD__: string;
/** The build brings a look of its own. */
declare const __IS_BRANDED__: boolean;
