import { isTranslationOf } from "../../../shared/text/serverTexts.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { AddWidgetConfig } from "../../connection/session/LoginResponse.ts";

/** A type to which a widget can be changed while the user explores it. */
export interface WidgetTypeOption {
  /** The server's name for the type, such as "shareTrend". */
  readonly widgetType: string;
  /** `widgetType` in lower case. */
  readonly kind: string;
  readonly displayName: string;
}

/** The user can change a widget of these types to another type, but can't change it back. */
const TYPES_WITHOUT_RETURN = {
  dimensionexception: "EXCEPTION",
  exceptiontimeseries: "IDS_ADM_FEATURE_EXCEPTION_TIME_SERIES",
  geowidget: "IDS_GROUPBOX_GEO_M",
} as const;

export function cannotReturnToType(kind: string): kind is keyof typeof TYPES_WITHOUT_RETURN {
  return Object.hasOwn(TYPES_WITHOUT_RETURN, kind);
}

/** Returns the types to which a widget can be changed. The list also contains its current type. */
export function listWidgetTypeOptions(
  configs: readonly AddWidgetConfig[],
  kind: string,
  texts: Texts,
): readonly WidgetTypeOption[] {
  const currentConfig = configs.find(({ widgetType }) => widgetType.toLowerCase() === kind);
  const types = configs
    .filter(({ category }) =>
      currentConfig
        ? category === currentConfig.category
        : isTranslationOf("WIDGET_TYPE_DATA", category),
    )
    .filter(({ subcategory }) => (subcategory || "") === (currentConfig?.subcategory || ""))
    .filter(({ analysisToolkit }) => analysisToolkit)
    .map(toWidgetTypeOption);
  if (types.some((type) => type.kind === kind)) return types;
  const oneWayName = cannotReturnToType(kind) ? texts[TYPES_WITHOUT_RETURN[kind]] : undefined;
  const displayName = oneWayName ?? currentConfig?.displayName ?? kind;
  return [...types, { widgetType: currentConfig?.widgetType ?? kind, kind, displayName }];
}

function toWidgetTypeOption({
  widgetType,
  displayName = widgetType,
}: AddWidgetConfig): WidgetTypeOption {
  return { widgetType, kind: widgetType.toLowerCase(), displayName };
}
