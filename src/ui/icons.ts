/** The icons of the app: outlines in the colour of the text that they stand in. */
import { html, type TemplateResult } from 'lit-html';
import {
  AlarmClock,
  ArrowLeft,
  ArrowUpRight,
  Bell,
  Bookmark,
  BriefcaseBusiness,
  Calculator,
  CalendarDays,
  Camera,
  ChartNoAxesColumn,
  Check,
  ChevronRight,
  CircleQuestionMark,
  ClipboardList,
  Clock,
  Copy,
  CreditCard,
  DollarSign,
  Eye,
  FileText,
  House,
  type IconNode,
  Image,
  Inbox,
  Landmark,
  Mail,
  Map,
  MapPin,
  MessageSquare,
  Mic,
  Navigation,
  Pencil,
  Phone,
  Plus,
  ReceiptText,
  Repeat,
  Search,
  Settings,
  Smartphone,
  Sparkle,
  Trash2,
  TriangleAlert,
  Upload,
  User,
  Users,
  Van,
  Wrench,
  X,
  Zap,
} from 'lucide';

const DRAWINGS = {
  cal: CalendarDays,
  pin: MapPin,
  clock: Clock,
  money: DollarSign,
  doc: FileText,
  car: Van,
  mail: Mail,
  phone: Phone,
  user: User,
  users: Users,
  bell: Bell,
  wrench: Wrench,
  card: CreditCard,
  scan: Search,
  home: House,
  spark: Zap,
  recur: Repeat,
  nav: Navigation,
  sms: MessageSquare,
  clip: ClipboardList,
  warn: TriangleAlert,
  receipt: ReceiptText,
  bank: Landmark,
  mobile: Smartphone,
  map: Map,
  // What the frame and the parts draw beside them.
  alarm: AlarmClock,
  back: ArrowLeft,
  bookmark: Bookmark,
  calculator: Calculator,
  camera: Camera,
  chart: ChartNoAxesColumn,
  check: Check,
  close: X,
  copy: Copy,
  edit: Pencil,
  eye: Eye,
  help: CircleQuestionMark,
  image: Image,
  inbox: Inbox,
  job: BriefcaseBusiness,
  mic: Mic,
  next: ChevronRight,
  outside: ArrowUpRight,
  plus: Plus,
  settings: Settings,
  star: Sparkle,
  trash: Trash2,
  upload: Upload,
} satisfies Record<string, IconNode>;

export type IconName = keyof typeof DRAWINGS;

/**
 * A template without holes, made once per icon: lists hold thousands of icons, and lit clones such
 * a template in one step.
 */
function drawn(name: string, node: IconNode): TemplateResult {
  const size = name === 'bell' ? 18 : 14;
  const shapes = node
    .map(([tag, attributes]) => {
      const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${value}"`);
      return `<${tag}${written.join('')}></${tag}>`;
    })
    .join('');
  const markup =
    `<svg class="ico" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" ` +
    `stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" ` +
    `aria-hidden="true">${shapes}</svg>`;
  return html(Object.assign([markup], { raw: [markup] }));
}

export const ICO = Object.fromEntries(
  Object.entries(DRAWINGS).map(([name, node]) => [name, drawn(name, node)]),
) as Record<IconName, TemplateResult>;

/** The product's mark in the colour of the text around it: gold on white. */
export const LEAF = html`<svg class="leaf" viewBox="0 0 24 24" aria-hidden="true">
  <path
    fill="currentColor"
    d="M21 3C10.2 2.6 3.6 8 4.3 17.4 6.2 13 9.5 9.9 14 8 9.3 11 6 15 4.4 20.6l2 .6c.3-1 .7-2 1.1-2.9C17 19.400 22 13.300 21 3Z"
  />
</svg>`;
