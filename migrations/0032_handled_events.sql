CREATE TABLE `handled_events` (
	`provider` text NOT NULL,
	`event_id` text NOT NULL,
	`handled_at` integer NOT NULL,
	PRIMARY KEY(`provider`, `event_id`)
);
