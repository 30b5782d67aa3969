import type { SignedInRoutes } from "./routing.ts";

/** What people in the company know about the data, and about single dashboards and members. */
export const kman: SignedInRoutes = {
  "kman/general": ({ base }) => ({
    description: `<p><b>Welcome to Brindle &amp; Rowe.</b> Figures are complete up to yesterday.</p>
<p>The stores in Antwerp and Porto are on everybody's mind this month: please add what you know to
their dashboards.</p>`,
    resources: [
      {
        id: 1,
        title: "How to use the app",
        description: "Short answers to first questions",
        isFile: false,
        fileType: "link",
        name: `${base}/help/`,
        linkUrl: `${base}/help/`,
      },
      {
        id: 2,
        title: "Window of the week",
        description: "How the shop window should look until Saturday",
        isFile: true,
        fileType: "image",
        name: "uploadedimages/window.svg",
        linkUrl: "",
      },
    ],
  }),
  "kman/dashboard": () => ({ description: "", resources: [], comments: [] }),
  "kman/member": () => ({ topics: [] }),
};
