export const english = {
  // Everywhere
  IDS_BTN_SEARCH_S: "Search",
  CONFIRM_CLOSE_WIDGET: "Are you sure you want to close this widget?",
  FILE_SIZE_TOO_LARGE: "Uploaded file is too large",
  IDS_BTN_EXPORT_X: "Export",

  // Grid
  IDS_BTN_DEFAULT_D: "Default",
  EDIT_MEASURES: "Edit Measures",
  IDS_BTN_COLLAPSE_ALL_A: "Collapse ALL",
  IDS_SHOW_TOTALS: "Show Totals",
  IDS_SHOW_SUB_TOTALS: "Show Subtotals",
  IDS_ST_TOTAL: "Total",
  IDS_ST_AVERAGE: "Average",
  IDS_ST_COLUMN: "Column",
  IDS_ST_ROW: "Row",
  IDS_ST_MOST_RECENT_COMPLETE: "Most Recent Complete",
  IDS_ADM_FEATURE_MIX: "Mix",
  HIGHLIGHTING: "Highlighting",
  SPAWN_COMPARATIVE: "Show Comparative",
  DELTA: "Delta",
  COLLAPSE_MEASURE: "Collapse Measure",
  SHOW_LAST: "Show Last",
  SHOW_THIS: "Show This",
  SHOW_ON_GRAPH: "Show on graph",
  REORDER_MEASURES: "Reorder Measures",
  FULL_LAST_PERIOD: "Full Last Period",
  IDS_SHOW_AVERAGES: "Show Averages",
  IDS_SHOW_SECONDARY_AVERAGES: "Show Secondary Averages",
  IDS_SHOW_SECONDARY_TOTALS: "Show Secondary Totals",

  // Filter rules
  IDS_ST_OFTHESE_ADV_TIME_THIS: "This",
  SPECIAL: "Special",
  GREATER_OPERATOR: "greater",
  IDS_COMBO_DATA_TYPE_D: "Data Type",
  IDS_ST_MULTI_EXCP_OPERATOR_AND: "AND",
  IDS_ST_MULTI_EXCP_OPERATOR_OR: "OR",
  IDS_ST_ACCUMULATE_BY_A: "Accumulate By",
  IDS_ST_KEY_LIST_NONE: "None",
  IDS_ST_OFTHESE_ADV_PASSED: "Passed In",
  IDS_ST_OFTHESE_ADV_TIME_LAST: "Last",
  IDS_SORT_DLG_RB_PERC_CHANGE: "% Change",
  IDS_EXCP_TEST_TYPE_DIFFERENCE: "Difference",
  IDS_ST_CUBES: "Cubes",
  IDS_ST_ADVANCED_OPTIONS: "Advanced Options",
  WORKSPACE: "Workspace",
  MAX_SHORT: "Max",
  MIN_SHORT: "Min",
  VALUE: "Value",
  FILTERS_DIALOG_LOAD_COLLECTION: "Load a Collection",
  FILTERS_DIALOG_CREATE_FILTER: "Create a filter",
  ADD_RULE: "Add rule",
  NOTIFICATION: "Notification",
  UNKNOWN_ERROR: "Unknown error",

  // Image manager
  IMAGE_MANAGER_UPLOAD_IMAGE: "Add Image",
  IMAGE_MANAGER: "Image Manager",

  // Other dialogs
  IDS_UD_ALL_OTHERS: "All Others",
  SHARED: "Shared",
  COPY_PASTE_WIDGET_TIP:
    "To import widgets onto your dashboard, you can copy widgets by selecting a widget and hitting Ctrl/Cmd + C on the keyboard and hitting Ctrl/Cmd + V to paste it when you are focused on a dashboard workspace.",
  IMPORT_OPTIONS: "Import Options",
  ADVANCED_LOOKUP_COMPARE_VIEW: "Advanced Lookup Compare View",
  NO_MAPPINGS_FOR_ADVANCED_LOOKUP: "No Mappings for this Advanced Lookup",
  DATE_MATCH: "Date Match",
  DATE_MATCHED_TO: "Matched To",
  NAMED_COHORT: "Named Cohort",
  NON_MODIFIED: "Non-Modified",
  INCLUDE_FILTERED_MEMBERS: "Include Filtered Members",
  EXCLUDE_FILTERED_MEMBERS: "Exclude Filtered Members",
};

/** The texts that each language words in its own way. */
export type TextKey = keyof typeof english;
