/** Answers to requests for which clients need little more than the status. A text is sent unchanged. */
export const fixedAnswers: Readonly<Record<string, unknown>> = {
  keepAlive: '<string xmlns="http://schemas.test/texts/">OK</string>',
  "dashboard/favorite": "OK",
  "user/changePassword": "",
  "user/updateCurrencySetting": "",
  "filter/save": "",
  "filter/delete": "",
  "filter/rename": {},
  "dashboard/saveMobileLayout": {},
  "collections/deletecollection": {},
  "collections/deletefolder": {},
  "api/alerts/registration": {},
};

/** Numbers that are sent as texts. `widgets.id` means the field `id` of objects in the field `widgets`. */
export const numbersSentAsText = listNames(`
  availableBys.dimId availableBys.keyId breadcrumbFilters.dimId breadcrumbFilters.keyId
  breadcrumbFilters.widgetId cube.id children.categoryId children.dimId children.engineId
  children.keyId dashboard/open.categoryId dashboards.categoryId dimensions.dimId dimensions.keyId
  filterList.dimId filterList.keyId filterList.widgetId filters.dimId filters.keyId
  filters.widgetId folders.categoryId header.groupBy keyDimensions.dimId keyDimensions.keyId
  locations.latitude locations.longitude mobileWidgets.id pagingInfo.pageSize
  pagingInfo.totalPages range.endPeriodYear range.startPeriodYear records.groupBy
  selectedBys.dimId selectedBys.keyId selectedFirstBy.dimId selectedFirstBy.keyId widgets.id
`);

/** Fields that are left out if they are false or empty. */
export const omittedIfEmpty = listNames(`
  background comments dashboardBackgroundColor dateSelection description displayAnyGridSummaryRow
  displayText equivSelection excludeMap favorite filtersAreApplied header hideForPhone isAdmin
  isBudget isCrossBy isDirty isExclude isExpanded isExploreView isFiltered isFirstBy
  isFocusControlledByAnyCollection isFocused isFolder isHidden isHome isListOn isLocked
  isMaximized isParentRoot isSingleMemberWidget isSolid keyList linkUrl remove resources
  showBorder showPercent supportsMultiBy
`);

const KEY = "dimName dimensionDescription keyDescription keyName";
const GROUP_BY = `
  ${KEY} byType collectionId drillOrder index isChecked isCrossBy isExpanded isFiltered
  isFirstBy isTemporary`;
const FILTER = `
  ${KEY} benchmarkingOptions collection displayText filterType isExclude isLocked memberCount
  memberHostCodes members options permissions showInBreadcrumb showInPanel title widgetId`;
const DASHBOARD = `
  dateFilter equivFilter errorMessage filterList filters infoMessage locationSelections
  mobileWidgets preferences selectedDateRanges userFilterSets`;
const LISTED = "currentMode imageUrl isDirty isHome isMobileReady lastAccessed";

/**
 * Fields that an object may lack, by the name of the field that contains the object. A name such as
 * `chart.chart` also contains the field around it.
 */
const OPTIONAL = {
  "authentication/login": `
    categories defaultDashboardPath engineVersion passwordResetMsg requiresPasswordReset
    selectedCurrencyId serverConfig singleSignOnParams userInfo widgetTypeConfigs`,
  "authentication/styleSettings": `
    biometricLogin chart cssPath features logging loginFederationSupport preventRootedDevices
    useEncryption`,
  features: "supportsLocationBoundingBox",
  "dashboard/open": DASHBOARD,
  "dashboard/spawn": DASHBOARD,
  "dashboard/update": `${DASHBOARD} layout widgets`,
  "dashboard/save": "dashboardExists errorMessage message",
  dashboards: LISTED,
  folders: `${LISTED} categoryId type`,
  layout: "background header",
  layoutStructure: "contains orientation widgetIds",
  contains: "contains orientation widgetIds",
  mobileWidgets: "isActive isExpanded isMaximized mode",
  preferences: `
    breakpointConfigs dashboardBackgroundColor dashboardBackgroundImage
    enableAdvancedViewerLimits hostCodeDisplayDimensions hostCodeDisplayOption layoutMode`,
  breakpointConfigs: `
    containerPadding enabledForMobile margin maxWidth minWidthBeforeScrolling rowHeight`,
  widgets: `
    allowViewerMeasureSelection breadcrumbFilters chart chartProperties colorAxisSettings
    coloredRanges context customVisualizationHTML dashboardLinks dateSetups defaultTitle
    expandedHostCodes expandedMembers filters geoData grid gridProperties linkedSourceWidgets
    memberList message rangeGrid selectedBys supportsMultiBy supportsRowExpansion swapGrid
    tooltip tooltipData viewerPath viewerSelectedMeasures`,
  properties: `
    allowViewerWidgetModeToggling breakpoints chartSelectMode chartSeriesType columnsGroupedBy
    customVisualizationOptions customVisualizationTPL doughnutHoleSize enableChartDataLabels
    enableChartNameLabels graphOrientation gridPaging keyPaging layoutConfig rowsGroupedBy
    selectedChartPalette showChartType useDateSelector widgetContent zIndex`,
  widgetContent: "contentTitle isPinned showNavigationLinks",
  dashboardLinks: "categoryId dashboardId isInvalid title url",
  context: `
    columnGroupOrder crossBy cube dateSetupLabels equivLabel keyList parameters
    selectedKeyMember selectedMember selectedSecondBy`,
  selectedFirstBy: `${KEY} displayText isExpanded`,
  selectedSecondBy: `${KEY} displayText isExpanded`,
  crossBy: "dimName displayText keyName",
  selectedBys: GROUP_BY,
  availableBys: GROUP_BY,
  dimensions: GROUP_BY,
  viewerPathItems: `
    dimName firstByMembersList hostCodes isByPathItem isLast keyDimension memberName menuOptions
    secondByMembersList`,
  menuOptions: `
    changeFilterChart changeFilterGrid clearMember clearPath drillIntoSelected focusOn viewBy`,
  tooltipData: "conversionTables exceptionCondition groupBy groupBys sortInfo",
  "tooltipData.filters": "",
  parameterResponses: `
    canReorder cubeId customFieldName dateSetupId description exceptionType groupId isBudget
    isHidden isTemporal isVisible keyDescId keyId parentId seriesId`,
  filterList: FILTER,
  breadcrumbFilters: FILTER,
  filters: FILTER,
  "filters.filters": "",
  permissions: "canView clearFilters clearPath edit remove uplevelToHere",
  members: "hostCode name selected value",
  options: "selected value",
  "availableMembers.records": "hostcode value",
  "selectedMembers.records": "hostcode value",
  locations: "distance fields formattedResponse highlightColor highlightStyle",
  swapGrid: "expandedHostCodes keyDimensions paging pinnedData rowTotals sortInfo",
  grid: "paging sortInfo",
  records: `
    children groupBy headerId hostcode isExpanded isFocused leaf parentHostCode parentPath path
    rowId rowType`,
  header: `
    align canSpawn dateSetupId groupBy groupName headerSubType headerType isShowBarcode
    measureName mobileMenuItems seriesId sortable span type`,
  mobileMenuItems: `
    compositeDataFieldDataSubType dataIndex dataIndex2 displayName groupingId
    removedColumnDataIndex state`,
  chart: "aspectRatioMap colorAxis legend tooltipDataMap widgetInfo",
  "chart.chart": "alignThresholds inverted",
  xAxis: `
    categoryMemberPaths groupedCategories labels opposite plotBands selectedMember selectedPath
    softMax softMin timeUnit title visible`,
  yAxis: "labels max min opposite plotBands plotLines scaleAtZero tickInterval title visible",
  plotBands: "color label zIndex",
  plotLines: "color label width zIndex",
  series: `
    color coloredRanges dataLabels grouping highlightClass hostCode index isFirstByLegend
    lineWidth markerRadius markerType pointPadding stacking visible yAxis`,
  data: `
    color colorValue dataLabelString dateString description hostCode id memberPath
    memberTooltipInfo name originalY parent thisValue uncappedY x`,
  resources: "createdBy createdOn description fileType linkUrl",
  topics: "comments description resources",
};

export const optionalFields: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  Object.entries(OPTIONAL).map(([place, names]) => [place, listNames(names)]),
);

function listNames(text: string): ReadonlySet<string> {
  return new Set(text.split(/\s+/).filter(Boolean));
}
