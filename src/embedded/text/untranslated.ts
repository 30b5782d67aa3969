/** Texts that are worded the same in every language. */
export const untranslated = {
  // Grid
  RESET_TO_AUTO_WIDTH: "Reset to Auto Width",
  FILTER_DATE_RANGE: "Filter Date Range",
  EDIT_DATE_RANGE: "Edit Date Range",
  SORT_HOST_CODE_ASCENDING: "Sort Host Code Ascending",
  SORT_HOST_CODE_DESCENDING: "Sort Host Code Descending",
  CUSTOM_SORT: "Custom Sort",
  OVERRIDE_TIME_FRAMES: "Override Time Frames",
  LAST_TIME_FRAME_2: "Last Time Frame #2",
  SELECT_TIME_FRAME_OVERRIDE: "Select the time frame to override.",
  THIS_TIME_FRAME_1: "This Time Frame #1",
  CUSTOMIZE_HEADER: "Customize Header",
  DECIMAL_PLACES: "Decimal Places",
  DATE_DESCRIPTION: "Date Description",
  DETAILED_DATE: "Detailed Date",
  INCLUDE_DAY_OF_THE_WEEK: "Include Day of the Week",
  SHOW_BARCODE: "Show Barcode",
  WIDGET_LINKING_MODE: "Widget Linking Mode",
  WIDGET_LINKING_SOURCE_WIDGET: "Source Widget",
  WIDGET_LINKING_FILTERED_WIDGET: "Filtered Widget",
  WIDGET_LINKING_SELECT_MODE: "Select Widget Mode",
  WIDGET_LINKING_SELECT_MODE_FULL: "Please Select Widget Linking Mode Above.",
  WIDGET_LINKING_SOURCE_DESCRIPTION:
    "A source widget updates filter widgets when a member is in focus. Source widgets are unable to be filtered by other source widgets.",
  WIDGET_LINKING_FILTERED_DESCRIPTION:
    "A filtered widget updates when members of source widgets are in focus. Filtered widgets are able to be filtered by multiple source widgets.",
  WIDGET_LINKING: "Widget Linking",

  // Filter rules
  MEASURE_CRITERIA_INSIDE_RANGE: "Inside",
  MEASURE_CRITERIA_OUTSIDE_RANGE: "Outside",
  MEASURE_NOT_IN_CUBE: "This measure not available in the current accumulate",
  CUBE_NOT_VALID_FOR_ACCUMULATE: "This cube not valid for accumulate",
  ALL_PERIODS_INDIVIDUALLY: "All Periods (Individually)",
  ALL_PERIODS_IN_TOTAL: "All Periods (In Total)",
  ANY_PERIOD_INDIVIDUALLY: "Any Period (Individually)",
  FIRST_AND_LAST_PERIOD: "First and Last Period",
  FIRST_TIME_PERIOD: "First Time Period",
  LAST_TIME_PERIOD: "Last Time Period",
  DYNAMIC_DATE_RANGE: "Dynamic Date Range",
  SPECIFIC_DATE_RANGE: "Specific Date Range",
  NO_VALID_CRITERIA: "No Valid Criteria",
  OPERATOR: "Operator",
  DYNAMICALLY_APPLIED_FILTERS: "Dynamically Applied Filters",

  // Other dialogs
  MERGE_COLLECTIONS: "Merge Collections",
  COLLECTION_MERGE_DESC_ALL: "Merge all the members of all the collections.",
  COLLECTION_MERGE_DESC_SHARED:
    "Merge only the members that are common to all the selected collections.",
  COLLECTION_MERGE_DESC_DIFF:
    "Merge the members that belong to only one of the selected collections.",
  COLLECTION_MERGE_DESC_SHARED_CHECKED:
    "Merge the members that belong to at least one of the checked collections but none of the unchecked collections.",
  DIFFERENT: "Different",
  SHARED_CHECKED: "Shared Checked",
  MERGE_METHOD: "Merge Method",
  EXCLUDE_MEMBERS: "Exclude Members",
  ADD_QUICK_EXPRESSION: "Add Quick Expression",
};
