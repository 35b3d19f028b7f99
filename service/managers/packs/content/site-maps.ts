import type { SiteMapTemplateRecord } from '#contract/records/SavedComponentRecord.ts';

/** What comes with the service: the pages of usual sites, a line each; a page lies under the last one that is indented less. */
export const siteMaps: readonly SiteMapTemplateRecord[] = [
  {
    id: 'sitemap-company',
    name: 'Company website',
    description: 'What a company offers, who it is, and how to reach it.',
    outline: `Home
 Products
  Product
  Prices
 Customers
  Customer story
 About us
  Team
  Jobs
   Job
 News
  Article
 Contact
 Imprint`,
  },
  {
    id: 'sitemap-shop',
    name: 'Online shop',
    description: 'From the categories by the cart to the order.',
    outline: `Home
 Category
  Product
   Reviews
 Search results
 Cart
  Checkout
   Address
   Payment
   Order placed
 My account
  Orders
  Addresses
  Wish list
 Help
  Delivery
  Returns`,
  },
  {
    id: 'sitemap-web-app',
    name: 'Web application',
    description: 'Signing up, daily work, and settings.',
    outline: `Start page
 Prices
 Sign up
  Confirm email
  First steps
 Sign in
  New password
Dashboard
 List
  Details
   Edit
 Reports
 Notifications
 Settings
  Profile
  Team
  Billing`,
  },
  {
    id: 'sitemap-mobile-app',
    name: 'Mobile app',
    description: 'Tabs, and what lies behind each.',
    outline: `Welcome
 Sign up
 Sign in
Home
 Item
Search
 Results
  Filters
Activity
Profile
 Edit profile
 Settings
  Notifications
  Privacy`,
  },
  {
    id: 'sitemap-blog',
    name: 'Magazine or blog',
    description: 'Articles by topics and authors.',
    outline: `Home
 Topic
  Article
   Comments
 Authors
  Author
 Archive
 Newsletter
 About
 Contact`,
  },
  {
    id: 'sitemap-portfolio',
    name: 'Portfolio',
    description: 'Work, the person behind it, and a way to ask.',
    outline: `Home
 Work
  Project
 About me
 Services
 Contact`,
  },
  {
    id: 'sitemap-restaurant',
    name: 'Restaurant',
    description: 'The menu, a table, and the way there.',
    outline: `Home
 Menu
  Lunch
  Dinner
  Drinks
 Book a table
  Booking confirmed
 Events
 Gallery
 Opening hours and directions`,
  },
  {
    id: 'sitemap-school',
    name: 'School or university',
    description: 'Courses, admission and life on the campus.',
    outline: `Home
 Courses
  Course
   Timetable
 Admission
  Fees
  Apply
 Research
 Campus life
  Events
 Staff
  Person
 Library
 Contact`,
  },
  {
    id: 'sitemap-documentation',
    name: 'Documentation',
    description: 'First steps, guides and a reference.',
    outline: `Start
 First steps
  Install
  First example
 Guides
  Guide
 Reference
  Topic
 Changes
 Help`,
  },
  {
    id: 'sitemap-event',
    name: 'Event',
    description: 'Programme, speakers and tickets.',
    outline: `Home
 Programme
  Session
 Speakers
  Speaker
 Tickets
  Buy a ticket
  Ticket bought
 Venue
 Sponsors
 Questions and answers`,
  },
];
