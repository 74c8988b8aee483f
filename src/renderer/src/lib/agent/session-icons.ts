/** The icons that a conversation can get, topic by topic. The session list draws them by these names. */
const TOPICS = [
  'laptop monitor smartphone tablet server cpu hard-drive terminal code code-xml file-code bug git-branch git-merge database cloud globe wifi link package container blocks circuit-board binary braces brackets',
  'brain bot sparkles chart-bar chart-line chart-pie chart-no-axes-combined table sigma calculator target',
  'flask-conical microscope atom dna test-tubes telescope satellite radar',
  'briefcase clipboard wallet credit-card landmark receipt badge-dollar-sign trending-up trending-down handshake building factory store',
  'file-text file-pen notebook notebook-pen pen-tool pencil highlighter text spell-check list-todo clipboard-list scroll-text book-open newspaper',
  'palette brush paintbrush image camera video film music headphones mic lightbulb component layers',
  'graduation-cap book library school pencil-ruler bookmark award trophy',
  'message-square message-circle mail at-sign megaphone bell users user contact phone send share-2',
  'house cooking-pot coffee pizza shopping-cart shirt calendar clock alarm-clock gift lamp bed',
  'plane car rocket ship bike train map map-pin compass luggage mountain tent palmtree',
  'heart activity dumbbell stethoscope pill apple brain-circuit shield-check',
  'leaf flower-2 sun cloud-rain star rainbow flame droplets trees sprout moon snowflake wind',
  'gamepad-2 dice-5 puzzle clapperboard tv radio guitar ticket',
  'lock key shield fingerprint scan eye',
  'wrench settings sliders-horizontal plug hammer construction cog',
  'zap party-popper wand-sparkles recycle infinity gem crown flag search download upload folder archive trash-2 external-link help-circle',
]

/**
 * Each topic is split at single spaces, so a second space between two names or one at the end of a
 * line would add an empty name. The topics only group the names for whoever edits them; the result
 * is one flat list in the same order, which the system prompt for titles shows the model joined by
 * commas: `laptop, monitor, smartphone` and so on. A new name must be one that
 * `lucide-react/dynamic` lists in `iconNames`, and the test that counts 188 distinct names has to
 * change with it.
 */
export const SESSION_ICONS = TOPICS.flatMap((topic) => topic.split(' '))
