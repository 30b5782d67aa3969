/**
 * The client's own page sets the same order of layers. Otherwise, it would depend on which styles load first.
 */
const order = document.createElement("style");
order.textContent = "@layer packages, client;";
document.head.prepend(order);
