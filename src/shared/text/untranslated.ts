/** Texts that are worded the same in every language. */
export const untranslated = {
  IDS_BTN_UNFOCUS: "Unfocus",
  FILTER_BY_AREA: "FILTER",
  DRILL_INTO_AREA: "DRILL",
  COUNT_IN_AREA: "# selected {0}",
  NO_MEMBERS_IN_AREA: "No members selected",
  WIDGET_LINK_FILTERS: "Widget Linking Filters",
  COLUMN_HEADER_DISPLAY_WITH_GROUP: "{0} - {1}",
  BIOMETRICS_LOGIN_PROMPT: "Use biometrics to login",
  ROOT_ACCESS_FORBIDDEN:
    "You cannot connect to this dashboard server with a rooted/jailbroken device.",
  COLLECTIONS: "Collections",
  INCLUDED_FILTERS: "Included Filters",
  ADD_FILTER: "+ Add Filter",
  EDIT_FILTERS: "Edit Filters",
  PLEASE_SELECT: "Please Select",
  WIDGET: "Widget",
  ERROR_OPENING_NOTIFICATION: "An error occurred opening the selected notification",
};
