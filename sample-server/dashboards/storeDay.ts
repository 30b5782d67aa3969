import type { WidgetDefinition } from "../widgets/definition.ts";
import type { DashboardContent } from "./definition.ts";

interface Place {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

const mobile = (y: number, height: number): Place => ({ x: 0, y, width: 4, height });

/** A dashboard without fixed slots: each widget has its place on a grid for each width of screen. */
export function makeStoreDay(): DashboardContent {
  const widgets: WidgetDefinition[] = [
    {
      id: 1,
      type: "html",
      title: "Good Morning",
      content:
        "<style>body { padding: 0 16px }</style><h2>Good morning!</h2><p>Black Week is over. Please check the <b>returns desk</b> twice a day.</p>",
      properties: place(mobile(0, 2), { x: 0, y: 0, width: 5, height: 2 }),
    },
    {
      id: 2,
      type: "image",
      title: "Window of the Week",
      content: "window.svg",
      properties: place(mobile(2, 2), { x: 5, y: 0, width: 3, height: 2 }),
    },
    {
      id: 3,
      type: "button",
      title: "Last 30 Days",
      dates: "last30Days",
      properties: {
        ...place(mobile(4, 1), { x: 0, y: 2, width: 2, height: 1 }),
        actionType: "dateRange",
        buttonText: "Last 30 Days",
        ...LOOK,
      },
    },
    {
      id: 4,
      type: "button",
      title: "Only Antwerp",
      members: { store: ["S-08"] },
      properties: {
        ...place(mobile(5, 1), { x: 2, y: 2, width: 2, height: 1 }),
        actionType: "filter",
        buttonText: "Only Antwerp",
        ...LOOK,
      },
    },
    {
      id: 5,
      type: "button",
      title: "Company Website",
      navigationUrl: "https://example.com/",
      properties: {
        ...place(mobile(6, 1), { x: 4, y: 2, width: 4, height: 1 }),
        actionType: "url",
        buttonText: "Company Website",
        ...LOOK,
      },
    },
    {
      id: 6,
      type: "trend",
      title: "Sales by Day",
      measures: ["sales"],
      dates: "last30Days",
      unit: "day",
      isCompared: true,
      properties: place(mobile(7, 5), { x: 0, y: 3, width: 8, height: 5 }),
    },
    {
      id: 7,
      type: "tabWidget",
      title: "Details",
      tabs: [
        { tabName: "Departments", widgets: [8] },
        { tabName: "Products", widgets: [9, 10] },
      ],
      properties: {
        ...place(mobile(12, 7), { x: 0, y: 8, width: 8, height: 7 }),
        singleWidget: false,
        breakpoints: [{ name: "mobile", tabType: "tabs", tabStyle: "", showBorder: true }],
      },
    },
    {
      id: 8,
      type: "comparative",
      title: "Sales by Department",
      measures: ["sales", "plan"],
      by: ["department", "category", "product"],
      properties: place(mobile(0, 6), { x: 0, y: 0, width: 8, height: 6 }),
    },
    {
      id: 9,
      type: "mix",
      title: "Categories",
      measures: ["sales"],
      by: ["category", "product"],
      properties: place(mobile(0, 5), { x: 0, y: 0, width: 4, height: 6 }),
    },
    {
      id: 10,
      type: "comparative",
      title: "Products",
      measures: ["sales", "units"],
      by: ["product"],
      mode: "grid",
      properties: place(mobile(5, 6), { x: 4, y: 0, width: 4, height: 6 }),
    },
    {
      id: 11,
      type: "content",
      title: "Opening Hours",
      content: "<p>Open on the four Sundays before Christmas, from 12 to 18 h.</p>",
      properties: place(mobile(19, 2), { x: 0, y: 15, width: 8, height: 2 }),
    },
  ];
  return {
    layout: "dl",
    slots: [widgets.map(({ id }) => id)],
    filters: ["region", "store"],
    widgets,
  };
}

const LOOK = {
  labelSize: 15,
  labelColor: "#FFFFFF",
  fontFamily: "Open Sans",
  fontWeight: "600",
  fontStyle: "normal",
  backgroundColor: "#2F5E8C",
  borderSize: 0,
  borderColor: "#2F5E8C",
  borderShape: "rounded",
  iconFile: "",
};

/** Wide screens show the tablet's arrangement. */
function place(phone: Place, tablet: Place) {
  const at = (breakpointName: string, { x, y, width, height }: Place) => ({
    breakpointName,
    position: { x, y },
    size: { width, height },
  });
  return {
    layoutConfig: [at("mobile", phone), at("tablet", tablet), at("desktop", tablet)],
    zIndex: 1,
    showBorder: true,
  };
}

/** By name, the pictures that authors of dashboards have put on the server, all of them SVG. */
export const UPLOADED_IMAGES: Readonly<Record<string, string>> = {
  "window.svg": `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 360 140">
    <rect width="360" height="140" fill="#f3ead9"/>
    <path d="M0 0h360v24l-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14L0 24z" fill="#2f5e8c"/>
    <path d="M36 132V92l-12 0 24-36 24 36H60v40z" fill="#2fa675"/>
    <path d="M268 132V84h-14l32-46 32 46h-14v48z" fill="#52a832"/>
    <g fill="#ef2f41"><rect x="104" y="92" width="44" height="40"/><rect x="164" y="76" width="56" height="56"/></g>
    <g fill="#ffc700"><path d="M122 92h8v40h-8zM188 76h8v56h-8zM164 100h56v8h-56z"/></g>
    <rect y="132" width="360" height="8" fill="#b89b6c"/>
  </svg>`,
};
