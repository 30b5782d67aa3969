addEventListener("embeddedviewsready", () => {
  const element = document.createElement("div");
  document.body.append(element);
  EmbeddedViews.draw(
    element,
    "containers.DynamicLayout",
    {
      breakpointConfigs: [{ name: "desktop", breakpoint: 0, cols: 4, rowHeight: 40 }],
      widgets: [],
    },
    { hostApi: {} },
  );
});
