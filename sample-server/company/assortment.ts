/** Departments with their categories, and the products of each category. */
export const ASSORTMENT = `
Kitchen
  Cookware: Cast Iron Casserole, Copper Sauté Pan, Steel Stock Pot, Griddle Pan, Milk Pan, Wok with Lid
  Appliances: Air Fryer Duo, Stand Mixer, Kettle Linea, Hand Blender, Waffle Iron, Slow Cooker
  Knives & Boards: Chef's Knife 20 cm, Paring Knife, Bread Knife, Oak Board, Knife Block, Sharpening Steel
Dining
  Tableware: Stoneware Plate, Pasta Bowl, Breakfast Set, Serving Platter, Side Plate, Espresso Cups
  Glassware: Wine Glass, Tumbler, Carafe, Champagne Flute, Water Jug, Tea Glass
  Table Linen: Linen Napkin, Table Runner, Tablecloth 140 × 240, Placemat, Coaster Set, Apron
Furniture
  Seating: Dining Chair Alder, Lounge Chair, Bar Stool, Two-Seater Sofa, Bench, Footstool
  Tables: Dining Table Alder, Side Table, Desk Compact, Console Table, Coffee Table, Trestle Pair
  Storage: Bookcase Tall, Sideboard, Shoe Cabinet, Coat Rack, Wall Shelf, Chest of Drawers
Lighting
  Lamps: Floor Lamp Arc, Table Lamp, Reading Lamp, Desk Lamp, Night Light, Paper Lantern
  Ceiling: Pendant Opal, Pendant Steel, Spot Rail, Flush Light, Chandelier Ring, Bathroom Light
  Candles: Pillar Candle, Tea Lights (50), Scented Candle, Candle Holder, Taper Candles, Storm Lantern
Textiles
  Bedding: Duvet Cover Washed Linen, Fitted Sheet, Wool Duvet, Down Pillow, Pillowcase Pair, Mattress Topper
  Cushions & Throws: Velvet Cushion, Wool Throw, Cotton Throw, Seat Pad, Floor Cushion, Outdoor Cushion
  Rugs & Curtains: Wool Rug 170 × 240, Jute Rug, Runner 80 × 300, Linen Curtain, Blackout Curtain, Door Mat
Bath
  Towels: Bath Towel, Hand Towel, Bath Sheet, Face Cloth, Bath Mat, Bathrobe
  Care: Hand Soap, Bath Salts, Body Oil, Soap Dish, Bath Brush, Gift Set Lavender
  Bathroom Storage: Laundry Basket, Mirror Cabinet, Towel Ladder, Shower Caddy, Tissue Box, Stool Teak
Garden
  Plants & Pots: Olive Tree, Lavender Tray, Terracotta Pot, Herb Planter, Hanging Basket, Compost 40 l
  Garden Furniture: Garden Table Acacia, Folding Chair, Sun Lounger, Parasol, Garden Bench, Hammock
  Tools & Barbecue: Spade, Secateurs, Watering Can, Kettle Barbecue, Fire Bowl, Hose < 25 m
Outdoor
  Camping: Tent for Two, Sleeping Bag, Camping Stove, Head Torch, Cool Box, Insulated Bottle
  Cycling: City Bike, Cargo E-Bike, Helmet, Pannier Pair, Bike Light Set, Repair Kit
  Clothing: Rain Jacket, Fleece, Wool Socks, Walking Boots, Sun Hat, Gloves
Children
  Toys: Wooden Train, Building Blocks, Plush Bear, Puzzle 500, Kite, Balance Bike
  Books & Crafts: Picture Book, Paint Set, Modelling Clay, Sticker Book <b>New!</b>, Craft Box, Colouring Roll
  Children's Room: Cot Bed, Play Tent, Night Lamp Moon, Toy Chest, Growth Chart, Blanket Stars
Food
  Coffee & Tea: Espresso Beans, Filter Coffee, Breakfast Tea, Green Tea, Cocoa, Cold Brew Kit
  Pantry: Olive Oil, Sea Salt, Pasta Bronze-Cut, Honey, Mustard & Ale, Tomato Passata
  Sweets & Gifts: Dark Chocolate, Shortbread, Salted Caramels, Panettone, Gift Hamper, Nougat
`;

/** Regions with the cities that have a store. */
export const STORES = `
Ireland: Dublin, Cork, Galway, Limerick
Benelux: Amsterdam, Rotterdam, Utrecht, Antwerp, Ghent
Germany North: Hamburg, Berlin, Bremen, Hanover
Germany South: Munich, Stuttgart, Nuremberg, Freiburg
France: Paris, Lyon, Nantes, Bordeaux
Iberia: Lisbon, Porto, Madrid, Valencia
`;

export const SEGMENTS = ["Counter sales", "Families", "Young households", "Gardeners", "Trade"];

const FIRST_NAMES =
  `Ada Agnes Aidan Alba Amir Anna Anouk Arthur Astrid Beatriz Ben Bram Carla Ciara Clara Daan Diego
Elena Eline Elsa Emil Emma Enzo Erik Esther Eva Femke Finn Fiona Greta Hana Helene Hugo Ida Ines Iris Ivo Jana Joana Jonas
Jules Karim Lars Laura Lea Leo Lotte Lina Louis Lucia Mara Marco Marie Marta Max Mila Mona Nadia Niall Nina
Noah Nora Olga Oscar Paula Pedro Pia Rafael Ravi Rita Rosa Ruben Sara Simon Sofia Tara Teresa Theo Tiago Tom Vera
Wim Yara`.split(/\s+/);

const LAST_NAMES = `Adler Aherne Almeida Bakker Barros Becker Blanc Bosman Brandt Byrne Carvalho
Castro Claes Conway Costa Daly Decker Dubois Duarte Egan Engel Fabre Faber Ferrer Fischer Flynn
Fontaine Garnier Gomes Haas Hagen Hartmann Hogan Huber Jansen Jordan Keane Keller Klein Lambert
Lange Lemaire Lopes Maes Marchand Marin Martens Meyer Molina Moreau Nolan Novak Oliva Ortega Peeters
Pereira Petit Pinto Quinn Ramos Reilly Renard Richter Rojas Roux Santos Schmitt Serra Silva Smit
Torres Vega Vermeer Vidal Vogel Walsh Weber Winter Wouters Zanetti Zimmer`.split(/\s+/);

/**
 * Each index below 5,000 gives a different name, because the lengths of the two lists have no common factor.
 */
export function makeCustomerName(index: number): string {
  const first = FIRST_NAMES[index % FIRST_NAMES.length];
  return `${first} ${LAST_NAMES[(index * 7) % LAST_NAMES.length]}`;
}
